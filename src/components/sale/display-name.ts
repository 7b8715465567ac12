import type { ClockSession, TeamMember } from '@/types/team'

/** Who is at the register: a member only while clocked in. */
export const getDisplayName = (
  member: Pick<TeamMember, 'preferred_name'> | null,
  session: Pick<ClockSession, 'is_active'> | null,
  username: string | null | undefined,
): string => (member && session?.is_active && member.preferred_name) || username?.split(' ')[0] || 'Register'
