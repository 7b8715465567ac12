export { TeamMemberCreateScreen as default } from '@/components/team/TeamMemberScreens'
