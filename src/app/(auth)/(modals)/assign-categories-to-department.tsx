export { AssignCategoriesToDepartmentModal as default } from '@/components/departments/AssignToDepartment'
