import type { TeamMember } from '@/types/team'

export const capitalized = (word: string): string => word.charAt(0).toUpperCase() + word.slice(1)

export const fullName = (first?: string | null, last?: string | null): string =>
  `${first ?? ''} ${last ?? ''}`.trim()

export const formatTeamMemberName = (
  member?: Pick<TeamMember, 'preferred_name' | 'last_name'> | null,
): string => fullName(member?.preferred_name, member?.last_name)
