export { AssignTeamMembersToDepartmentModal as default } from '@/components/departments/AssignToDepartment'
