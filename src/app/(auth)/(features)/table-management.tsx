export { TableFloorManagement as default } from '@/components/tables/TableFloorManagement'
