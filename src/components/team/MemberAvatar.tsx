import { Avatar } from '@/components/ui/Avatar'
import { formatTeamMemberName } from '@/services/app/checkout/server-name'
import type { TeamMember } from '@/types/team'

import { initialsOf } from './hand-over/texts'

export const MemberAvatar = ({ member }: { member: TeamMember }) => (
  <Avatar name={formatTeamMemberName(member)} initials={initialsOf(member)} />
)
