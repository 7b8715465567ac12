export { AssignItemsScreen as default } from '@/components/departments/AssignItemsModal'
