export { AssignItemsToDepartmentModal as default } from '@/components/departments/AssignToDepartment'
