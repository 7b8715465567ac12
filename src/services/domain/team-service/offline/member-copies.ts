import { safeExecuteQuery } from '@/services/platform/database/engine'
import { queryRecords } from '@/services/platform/database/records'
import { writeTransaction } from '@/services/platform/database/transaction'
import { hashPin } from '@/services/platform/pin-hash'
import type { JobRole, TeamMember } from '@/types/team'
import { isTrue } from '@/utils/is-true'

import { memberCanAccessLocation } from '@/services/domain/team-owner'
import {
  dropOtherCopies,
  getCachedJobRoles,
  cacheList,
  readPermissions,
  replaceCopies,
} from './directory-copies'
import { warnOnFailure } from './diagnostics'

// The staff on this device. Of a PIN only a keyed hash is stored.

const TABLE = 'offline_team_members'

/** A row of the table: `pin_code` is the hash, `permissions` JSON text. */
export type StoredTeamMember = Omit<TeamMember, 'job_role' | 'location'> & { sync_status?: string }

// Writing

const rolesOf = (members: readonly TeamMember[]): JobRole[] => [
  ...new Map(members.flatMap(({ job_role: role }) => (role ? [[role.id, role] as const] : []))).values(),
]

/**
 * Also deletes other members' copies with one of these PINs: the backend has given the PIN to somebody else since. The
 * roles are copied too, because without its role a member has no rights.
 */
export const cacheTeamMembers = (members: readonly TeamMember[]): Promise<void> =>
  cacheList('team members', members, async () => {
    const pins = await Promise.all(members.map(({ pin_code }) => pin_code && hashPin(pin_code)))
    await writeTransaction(async (tx) => {
      const stored = await tx.all<StoredTeamMember>(`SELECT id, user_id, pin_code FROM ${TABLE}`)
      const previous = new Map(stored.map((copy) => [copy.id, copy]))
      // Some records come without the account or the PIN: then those of the copy stay.
      const copies = members.map((member, index) => ({
        ...member,
        user_id: member.user_id || previous.get(member.id)?.user_id,
        pin_code: pins[index] || previous.get(member.id)?.pin_code,
      }))
      await tx.run(`DELETE FROM ${TABLE} WHERE pin_code IN (SELECT value FROM json_each(?))`, [
        JSON.stringify(pins),
      ])
      await replaceCopies(tx, TABLE, copies)
      await replaceCopies(tx, 'offline_job_roles', rolesOf(members))
    })
  })

/** Expects the whole staff of the account, of every location. */
export async function replaceTeamMembers(all: readonly TeamMember[]): Promise<void> {
  await cacheTeamMembers(all)
  await dropOtherCopies(TABLE, all)
}

export async function removeCachedTeamMember(id: string): Promise<void> {
  await safeExecuteQuery(`DELETE FROM ${TABLE} WHERE id = ?`, [id])
}

export const removeCachedTeamMemberByPin = (pin: string): Promise<void> =>
  warnOnFailure('Failed to remove cached team member by PIN', undefined, async () => {
    await safeExecuteQuery(`DELETE FROM ${TABLE} WHERE pin_code = ?`, [await hashPin(pin)])
  })

// Reading

export function hydrateCachedTeamMember(stored: StoredTeamMember, roles: readonly JobRole[]): TeamMember {
  const { sync_status: _, ...member } = stored
  return {
    ...member,
    job_role: roles.find(({ id }) => id === member.job_role_id) ?? null,
    permissions: readPermissions(member.permissions),
    // Only the hash is stored, and a form must not show that.
    pin_code: '',
    is_active: isTrue(member.is_active),
  }
}

async function listMembers(
  where: string,
  values: string[] = [],
  order = 'created_at DESC',
): Promise<TeamMember[]> {
  const [rows, roles] = await Promise.all([
    queryRecords<StoredTeamMember>(TABLE, where, values, order),
    getCachedJobRoles(),
  ])
  return rows.map((row) => hydrateCachedTeamMember(row, roles))
}

/** The active ones who may work at the location, by name. */
export const getCachedTeamMembers = async (locationId?: string | null): Promise<TeamMember[]> =>
  (await listMembers('is_active = 1', [], 'preferred_name COLLATE NOCASE')).filter((member) =>
    memberCanAccessLocation(member, locationId),
  )

/** Whether active or not. */
export const getCachedTeamMemberById = async (id: string): Promise<TeamMember | null> =>
  (await listMembers('id = ?', [id]))[0] ?? null

/** The active one who may work at the location. */
export const getCachedTeamMemberByPin = (
  pin: string,
  locationId?: string | null,
): Promise<TeamMember | null> =>
  warnOnFailure('Failed to get cached team member by PIN', null, async () => {
    const [member] = await listMembers('pin_code = ? AND is_active = 1', [await hashPin(pin)])
    return member && memberCanAccessLocation(member, locationId) ? member : null
  })
