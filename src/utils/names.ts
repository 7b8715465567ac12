import type { TeamMember } from '@/types/team'

export const capitalized = (word: string): string => word.charAt(0).toUpperCase() + word.slice(1)

export const fullName = (first?: string | null, last?: string | null): string =>
  `${first ?? ''} ${last ?? ''}`.trim()

export const formatTeamMemberName = (
  member?: Pick<TeamMember, 'preferred_name' | 'last_name'> | null,
): string => fullName(member?.preferred_name, member?.last_name)

/** Numbers in names count as numbers: T2 before T10. */
export function compareNames(one: string, other: string): number {
  const padded = (name: string) => name.replace(/\d+/g, (digits) => digits.padStart(12, '0'))
  return padded(one).localeCompare(padded(other))
}
