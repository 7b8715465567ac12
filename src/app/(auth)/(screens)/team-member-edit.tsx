export { TeamMemberEditScreen as default } from '@/components/team/TeamMemberScreens'
