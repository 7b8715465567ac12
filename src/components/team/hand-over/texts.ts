/*
 * Builds short texts: a member's initials, and a count with its noun, "1 item" or "2 items".
 */
import type { TeamMember } from '@/types/team'

export const initialsOf = ({ preferred_name, last_name }: TeamMember) =>
  [preferred_name, last_name]
    .map((name) => [...(name?.trim() ?? '')][0] ?? '')
    .join('')
    .toUpperCase()

export const counted = (count: number, thing: string) => `${count} ${thing}${count === 1 ? '' : 's'}`
