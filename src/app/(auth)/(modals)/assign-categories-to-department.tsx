export { AssignCategoriesRoute as default } from '@/components/departments/AssignToDepartmentRoutes'
