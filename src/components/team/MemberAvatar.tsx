import { Avatar } from '@/components/ui/Avatar'
import { formatTeamMemberName } from '@/services/app/checkout/server-name'
import type { TeamMember } from '@/types/team'

const initialsOf = ({ preferred_name, last_name }: TeamMember) =>
  [preferred_name, last_name]
    .map((name) => [...(name?.trim() ?? '')][0] ?? '')
    .join('')
    .toUpperCase()

export const MemberAvatar = ({ member }: { member: TeamMember }) => (
  <Avatar name={formatTeamMemberName(member)} initials={initialsOf(member)} />
)
