/*
 * Draws a member's avatar with initials from the preferred and last name.
 */
import { Avatar } from '@/components/ui/Avatar'
import type { TeamMember } from '@/types/team'
import { formatTeamMemberName } from '@/utils/names'

/**
 * Spreading takes whole code points; a missing or blank name adds nothing.
 */
const initialsOf = ({ preferred_name, last_name }: TeamMember) =>
  [preferred_name, last_name]
    .map((name) => [...(name?.trim() ?? '')][0] ?? '')
    .join('')
    .toUpperCase()

export const MemberAvatar = ({ member }: { member: TeamMember }) => (
  <Avatar name={formatTeamMemberName(member)} initials={initialsOf(member)} />
)
