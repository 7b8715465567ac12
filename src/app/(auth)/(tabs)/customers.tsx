export { CustomersScreen as default } from '@/components/customers/CustomersScreen'
