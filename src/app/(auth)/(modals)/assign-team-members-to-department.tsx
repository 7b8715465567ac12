export { AssignTeamMembersRoute as default } from '@/components/departments/AssignToDepartmentRoutes'
