export { AssignItemsRoute as default } from '@/components/departments/AssignToDepartmentRoutes'
