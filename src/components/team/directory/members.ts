/*
 * Pure helpers that prepare members for display: they attach the role, name it, fill gaps in the
 * owner's record and filter by a search text. They return new values and leave their input
 * unchanged.
 */
import { isAccountOwner } from '@/services/domain/team-owner'
import type { JobRole, TeamMember } from '@/types/team'

/**
 * A role that came with the member wins over the one found by id; without a match it stays
 * undefined.
 */
export const withRole = (member: TeamMember, roles: readonly JobRole[] = []): TeamMember => ({
  ...member,
  job_role: member.job_role ?? roles.find(({ id }) => id === member.job_role_id),
})

export const roleLabelOf = (member: TeamMember): string =>
  member.job_role?.name || (isAccountOwner(member) ? 'Owner' : 'No role')

interface Account {
  email?: string | null
  mobile_number?: string | null
  username?: string | null
}

/** What the owner's record lacks is shown from the account. */
export function completeOwner(member: TeamMember, account: Account): TeamMember {
  if (!isAccountOwner(member)) return member
  const [firstName, ...otherNames] = (account.username ?? '').split(' ')
  // With the username "Ann Lee Cole" an empty record becomes "Ann" and "Lee Cole". If the
  // preferred name already is "Ann Lee Cole", the last name stays empty, or it would be shown
  // twice.
  const hasWholeName = otherNames.length > 0 && member.preferred_name === account.username
  return {
    ...member,
    email: member.email || account.email || '',
    mobile_number: member.mobile_number || account.mobile_number || '',
    preferred_name: member.preferred_name || firstName || 'Owner',
    last_name: member.last_name || (hasWholeName ? '' : otherNames.join(' ') || 'Account'),
  }
}

export function searchMembers(members: readonly TeamMember[], typed: string): TeamMember[] {
  // A blank search becomes an empty string, which every text includes, so all members stay listed.
  const wanted = typed.trim().toLowerCase()
  return members.filter(({ preferred_name, last_name, email }) =>
    [preferred_name, last_name, email].some((text) => (text ?? '').toLowerCase().includes(wanted)),
  )
}
