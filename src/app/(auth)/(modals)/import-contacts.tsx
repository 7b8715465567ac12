export { ImportContactsScreen as default } from '@/components/customers/ImportContactsScreen'
