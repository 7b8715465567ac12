/*
 * Reads and changes the job roles of the signed-in account, and keeps this device's copies up to
 * date. The list comes through `readDirectory`, which falls back on the copies, while a single
 * role is read from the backend alone. Creating, editing and deleting first check with
 * `requireMayShape`, before anything is sent. What the backend returns for a created or edited
 * role is then normalized and cached by `cacheRole`.
 */
import { supabase } from '@/services/platform/supabase'
import type { Database } from '@/types/database'
import type { JobRole } from '@/types/team'

import { readAll, requireUserId } from '@/services/domain/shared/backend-reads'
import { changeRecord } from '@/services/domain/shared/change-record'
import { fetchIfChanged } from '@/services/domain/shared/list-sums'
import {
  BUILT_IN_ROLE_TEMPLATES,
  normalizePermissions,
  resolveBuiltInRoleKey,
} from '@/services/domain/team-permissions'
import { teamSyncService } from '@/services/domain/team-service/offline/team-sync-service'
import type { Edit } from '@/utils/changes'
import { logFailure } from '@/utils/errors'
import { fetchRole, requireMayShape } from './authority'
import { getCachedJobRoles, ifStillSignedIn, normalizeJobRole, readDirectory } from './directory'

type RoleTable = Database['public']['Tables']['job_roles']
type FixedColumn = 'id' | 'business_owner_id' | 'is_system'
/**
 * A caller may choose the id of a new role, but not its owner or `is_system`. For an edit, the id
 * is fixed as well.
 */
export type NewJobRole = Omit<RoleTable['Insert'], Exclude<FixedColumn, 'id'>>
export type JobRoleChanges = Omit<RoleTable['Update'], FixedColumn>

/** The level that the backend gives a role without one. */
const DEFAULT_LEVEL = 10

async function readBackend(): Promise<JobRole[]> {
  const ownerId = await requireUserId()
  const rows = await readAll(() =>
    supabase
      .from('job_roles')
      .select('*')
      .eq('business_owner_id', ownerId)
      .order('level', { ascending: false })
      .order('name'),
  )
  const roles = rows.map(normalizeJobRole)
  // The owner's id was read before the fetch, so a change of account in between is noticed here.
  // The copies are then left alone, but the roles are still returned.
  await ifStillSignedIn(ownerId, () => teamSyncService.replaceJobRoles(roles))
  return roles
}

/**
 * Sorts the given array in place, so pass one that nobody else holds. Equal levels keep their
 * order, whereas the backend's list orders them by name.
 */
const highestFirst = (roles: JobRole[]) => roles.sort((one, other) => other.level - one.level)

const fetchJobRoles = () =>
  fetchIfChanged({
    lists: ['job_roles'],
    fetch: readBackend,
    readCopies: async () => highestFirst(await getCachedJobRoles()),
  })

/** The highest level first. */
export const getJobRoles = (): Promise<JobRole[]> =>
  readDirectory('job roles', fetchJobRoles, () => teamSyncService.getCachedJobRoles())

/**
 * Null does not prove that the role is gone: a failed request or a missing user ends in null too.
 */
export async function getJobRoleById(id: string): Promise<JobRole | null> {
  try {
    const own = { id, business_owner_id: await requireUserId() }
    const { data } = await supabase.from('job_roles').select('*').match(own).single().throwOnError()
    return normalizeJobRole(data)
  } catch (error) {
    console.error('Error fetching job role:', error)
    return null
  }
}

async function cacheRole(stored: JobRole): Promise<JobRole> {
  const role = normalizeJobRole(stored)
  await ifStillSignedIn(role.business_owner_id, () => teamSyncService.cacheJobRoles([role]))
  return role
}

/** Pass an id, so that a second try after a lost answer does not store the role twice. */
export const createJobRole = (fields: NewJobRole): Promise<JobRole> =>
  logFailure('Error creating job role:', async () => {
    // The owner and `is_system` come after the spread, so they win over anything that `fields` may
    // carry under those names.
    const row = {
      ...fields,
      permissions: normalizePermissions(fields.permissions, fields.name, fields.level),
      business_owner_id: await requireUserId(),
      is_system: false,
    }
    // The default stands before the spread: a role without a level is judged as level 10, one with
    // level 80 as 80.
    requireMayShape({ level: DEFAULT_LEVEL, ...row })
    return cacheRole((await supabase.from('job_roles').upsert(row).select().single().throwOnError()).data)
  })

export const updateJobRole = (id: string, { loaded, changed }: Edit<JobRoleChanges>): Promise<JobRole> =>
  logFailure('Error updating job role:', async () => {
    // Read afresh, because `loaded` may be out of date. Name and level also go into normalizing
    // the permissions, so that works on the merged role.
    const stored = await fetchRole(id)
    const role = { ...stored, ...changed }
    const permissions = normalizePermissions(role.permissions, role.name, role.level)
    // Given both the role as it is stored and the role as it would become.
    requireMayShape(stored, { ...role, permissions })
    // Permissions are sent only if the edit changes them. A new name alone sends just the name and
    // `is_system`, and so does not write back rights that a colleague may have changed meanwhile.
    const columns = { ...changed, ...(changed.permissions && { permissions }), is_system: false }
    return cacheRole((await changeRecord('job_roles', id, { loaded, changed: columns })).record)
  })

export const deleteJobRole = (id: string): Promise<boolean> =>
  logFailure('Error deleting job role:', async () => {
    const own = { id, business_owner_id: await requireUserId() }
    requireMayShape(await fetchRole(id))
    await supabase.from('job_roles').delete().match(own).throwOnError()
    return true
  })

/** For a backend that does not make them itself together with the owner's member. */
export async function ensureBuiltInRoles(ownerId: string): Promise<void> {
  const roles = supabase.from('job_roles')
  const { data, error } = await roles.select('id, name').eq('business_owner_id', ownerId)
  // Stops here, because with an unread list all built-in roles would seem to be missing and be
  // added again. Failures are only logged, so the caller carries on.
  if (error) return console.warn('[TeamService] Failed to inspect built-in roles', error)
  // Compares keys and not names, so a role called `' manager '` counts as the built-in one.
  const present = new Set(data.map(({ name }) => resolveBuiltInRoleKey(name)))
  const missing = BUILT_IN_ROLE_TEMPLATES.filter(({ key }) => !present.has(key))
  if (missing.length === 0) return
  const rows = missing.map(({ key: _, ...role }) => ({
    ...role,
    business_owner_id: ownerId,
    is_system: false,
  }))
  const { error: refusal } = await roles.insert(rows)
  if (refusal) console.warn('[TeamService] Failed to seed built-in roles', refusal)
}
