import { getCurrentUserId, queryRecords } from '@/services/platform/database/records'
import { mayDeviceBeOnline } from '@/services/platform/online'
import type { JobRole, TeamMember } from '@/types/team'

import { normalizeMemberPermissionOverrides, normalizePermissions } from '@/services/domain/team-permissions'
import type { StoredTeamMember } from '@/services/domain/team-service/offline/member-copies'
import { teamSyncService } from '@/services/domain/team-service/offline/team-sync-service'

// How roles and members are read: the backend first, this device's copy where it cannot answer

/** Throws when the backend fails and this device has no copies. */
export async function readDirectory<Row>(
  what: string,
  fetch: () => Promise<Row[]>,
  readCopies: () => Promise<Row[]>,
): Promise<Row[]> {
  if (!(await mayDeviceBeOnline())) {
    console.log(`[TeamService] Offline - using cached ${what}`)
    const copies = await readCopies()
    if (copies.length > 0) return copies
  }
  try {
    return await fetch()
  } catch (error) {
    console.error(`Error fetching ${what}:`, error)
    const copies = await readCopies()
    if (copies.length > 0) return copies
    throw error
  }
}

/** If another account has signed in meanwhile, its copies must not get this one's staff. */
export async function ifStillSignedIn(ownerId: string, write: () => Promise<void>): Promise<void> {
  if ((await getCurrentUserId()) === ownerId) await write()
}

export const normalizeJobRole = (role: JobRole): JobRole => ({
  ...role,
  permissions: normalizePermissions(role.permissions, role.name, role.level),
})

export const normalizeTeamMember = (member: TeamMember): TeamMember => ({
  ...member,
  job_role: member.job_role ? normalizeJobRole(member.job_role) : undefined,
  permissions: normalizeMemberPermissionOverrides(member.permissions),
})

/** The first of the two that is not blank. */
export function normalizeUuid(value: unknown, fallback?: unknown): string | null {
  const [id] = [value, fallback].map((candidate) => String(candidate ?? '').trim()).filter(Boolean)
  return id ?? null
}

// Copies alone

export const getCachedJobRoles = async (): Promise<JobRole[]> =>
  (await teamSyncService.getCachedJobRoles()).map(normalizeJobRole)

/** Inactive ones too, wherever they work. */
export async function getCachedTeamMembers(): Promise<TeamMember[]> {
  const rows = await queryRecords<StoredTeamMember>('offline_team_members')
  return rows.map((row) => normalizeTeamMember(teamSyncService.hydrateCachedTeamMember(row, [])))
}
