import { randomUUID } from '@/services/platform/device/random'
import { supabase } from '@/services/platform/supabase'
import type { Database } from '@/types/database'
import type { TeamMember } from '@/types/team'
import type { Edit } from '@/utils/changes'
import { codeOf, isGone, logFailure, messageOf, RefusedError } from '@/utils/errors'
import { isTrue } from '@/utils/is-true'
import { formatTeamMemberName } from '@/utils/names'

import { getCurrentLocationId } from '../location-fallback-service'
import { readAll, requireUserId } from '@/services/domain/shared/backend-reads'
import { changeRecord } from '@/services/domain/shared/change-record'
import { fetchIfChanged } from '@/services/domain/shared/list-sums'
import { isBusinessOwnerTeamMember, memberCanAccessLocation, OWNER_RESERVED_PIN } from '../team-owner'
import { normalizeMemberPermissionOverrides } from '@/services/domain/team-permissions'
import { teamSyncService } from '@/services/domain/team-service/offline/team-sync-service'
import { sendTeamMemberAccessEmail } from './access-email'
import { requireMayChange, requireMayHire, ROLE_GONE } from './authority'
import {
  getCachedTeamMembers,
  ifStillSignedIn,
  normalizeTeamMember,
  normalizeUuid,
  readDirectory,
} from './directory'
import { getJobRoleById } from './job-roles'
import { ensureOwnerTeamMember } from './owner-member'
import { askBriefly } from './patience'
import { countPinTry, waitForPinTurn } from './pin-tries'

type MemberTable = Database['public']['Tables']['team_members']
export type NewTeamMember = Omit<MemberTable['Insert'], 'business_owner_id'>
export type TeamMemberChanges = Omit<MemberTable['Update'], 'id' | 'business_owner_id'>

export const withRole = '*, job_role:job_roles(*)'

export const isActiveNonOwnerTeamMember = (member: TeamMember): boolean =>
  isTrue(member.is_active) && !isBusinessOwnerTeamMember(member)

// Reading

let lastRead = 0
let newest = { readNumber: lastRead, members: [] as TeamMember[] }

async function readBackend(): Promise<TeamMember[]> {
  const readNumber = ++lastRead
  const ownerId = await requireUserId()
  await ensureOwnerTeamMember()
  const rows = await readAll(() =>
    supabase
      .from('team_members')
      .select(withRole)
      .eq('business_owner_id', ownerId)
      // Not by PIN: somebody who knows two PINs could narrow down the owner's between them.
      .order('preferred_name')
      .order('created_at', { ascending: false }),
  )
  const members = rows.map(normalizeTeamMember)
  // This answer is older than the newest one: it could bring back a dismissed member.
  if (readNumber < newest.readNumber) return members
  newest = { readNumber, members }
  await ifStillSignedIn(ownerId, () => teamSyncService.replaceTeamMembers(members))
  return members
}

/**
 * Forms show the PINs, of which the device stores only hashes. So this gives the members that were read in this run of
 * the app, as long as the device has the same versions.
 */
async function readCopies(): Promise<TeamMember[]> {
  const { members } = newest
  return versionsOf(await getCachedTeamMembers()) === versionsOf(members) ? members : []
}

const versionsOf = (members: readonly TeamMember[]) =>
  members
    .map(({ id, is_active, updated_at }) => `${id} ${isTrue(is_active)} ${updated_at}`)
    .sort()
    .join()

async function fetchTeamMembers(locationId: string | null): Promise<TeamMember[]> {
  const members = await fetchIfChanged({
    lists: ['team_members', 'job_roles'],
    fetch: readBackend,
    readCopies,
  })
  return members.filter((member) => memberCanAccessLocation(member, locationId))
}

const readMembers = (locationId: string | null) =>
  readDirectory(
    'team members',
    () => fetchTeamMembers(locationId),
    () => teamSyncService.getCachedTeamMembers(locationId),
  )

/** Those who may work at the location, inactive ones too; offline only the active ones. */
export const getTeamMembers = (locationId?: string | null): Promise<TeamMember[]> =>
  readMembers(locationId || getCurrentLocationId())

/** Those of every location. */
export const getAllTeamMembers = (): Promise<TeamMember[]> => readMembers(null)

/** As the backend has it now; null when it has none. Throws when that cannot be read. */
export async function fetchTeamMember(id: string): Promise<TeamMember | null> {
  const ownerId = await requireUserId()
  const read = supabase.from('team_members').select(withRole).eq('id', id)
  const { data } = await read.maybeSingle().throwOnError()
  if (!data) return null
  const member = normalizeTeamMember(data)
  await ifStillSignedIn(ownerId, () => teamSyncService.cacheTeamMembers([member]))
  return member
}

/** Refuses somebody who was dismissed. If the backend does not answer, everybody passes. */
export async function requireOnTeam(id: string): Promise<void> {
  const member = await askBriefly('Team check', () => fetchTeamMember(id)).catch(() => undefined)
  if (member === undefined || isTrue(member?.is_active)) return
  const name = member ? formatTeamMemberName(member) : 'This member'
  throw new RefusedError(`${name} is not on the team any more. Please choose somebody else.`)
}

export async function getTeamMemberById(id: string): Promise<TeamMember | null> {
  const member = await fetchTeamMember(id).catch((error: unknown) => {
    console.error('Error fetching team member:', error)
  })
  return member ?? teamSyncService.getCachedTeamMemberById(id)
}

// Writing: backend only

export const RESERVED_PIN_MESSAGE =
  'This PIN is reserved for the business owner. Please choose a different PIN.'
export const TAKEN_PIN_MESSAGE = 'PIN code already exists. Please choose a different PIN.'

/** Only the backend can tell whether a PIN is free and a role still exists. Words its refusals for the user. */
function explain(error: unknown): unknown {
  const words = messageOf(error)
  if (codeOf(error) === '23505' && words.includes('pin_code')) {
    // The refusal tells that somebody has this PIN, so it counts like a guess at a PIN pad.
    countPinTry()
    return new RefusedError(TAKEN_PIN_MESSAGE)
  }
  return codeOf(error) === '23503' && words.includes('job_role_id') ? new RefusedError(ROLE_GONE) : error
}

/** The sign-in looks for a PIN on the device first, so a changed PIN has to be there at once. */
export async function cacheMember(stored: TeamMember): Promise<TeamMember> {
  const member = normalizeTeamMember(stored)
  await ifStillSignedIn(member.business_owner_id, () => teamSyncService.cacheTeamMembers([member]))
  return member
}

/** Pass an id, so that a second try after a lost answer does not store the member twice. */
export const createTeamMember = (fields: NewTeamMember): Promise<TeamMember> =>
  logFailure('Error creating team member:', async () => {
    const locationId = getCurrentLocationId()
    const ownerId = await requireUserId()
    if (fields.pin_code === OWNER_RESERVED_PIN) throw new RefusedError(RESERVED_PIN_MESSAGE)
    const row = {
      ...fields,
      id: fields.id ?? randomUUID(),
      business_owner_id: ownerId,
      job_role_id: normalizeUuid(fields.job_role_id),
      department_id: normalizeUuid(fields.department_id),
      location_id: normalizeUuid(fields.location_id, locationId),
      permissions: normalizeMemberPermissionOverrides(fields.permissions),
      is_active: fields.is_active ?? true,
    }
    await requireMayHire(row)
    await waitForPinTurn()
    const { data, error } = await supabase.from('team_members').upsert(row).select(withRole).single()
    if (error) throw explain(error)
    const member = await cacheMember(data)
    void sendTeamMemberAccessEmail(member)
    return member
  })

async function requireOwnMember(id: string, ownerId: string): Promise<void> {
  const { data } = await supabase
    .from('team_members')
    .select('user_id, business_owner_id')
    .match({ id, business_owner_id: ownerId })
    .single()
    .throwOnError()
  if (data.user_id !== ownerId) throw new RefusedError(RESERVED_PIN_MESSAGE)
}

const findRole = async (id: string | null) =>
  id
    ? ((await teamSyncService.getCachedJobRoles()).find((role) => role.id === id) ?? getJobRoleById(id))
    : null

async function change(id: string, edit: Edit<TeamMemberChanges>): Promise<TeamMember> {
  await requireMayChange(id, edit.changed)
  if (edit.changed.pin_code) await waitForPinTurn()
  try {
    const { record } = await changeRecord('team_members', id, edit)
    return await cacheMember({ ...record, job_role: await findRole(record.job_role_id) })
  } catch (error) {
    if (isGone(error)) await teamSyncService.removeCachedTeamMember(id)
    throw explain(error)
  }
}

/** An empty location becomes the current one. */
export const updateTeamMember = (id: string, { loaded, changed }: Edit<TeamMemberChanges>) =>
  logFailure('Error updating team member:', async () => {
    const { permissions, job_role_id, department_id, location_id } = changed
    if (changed.pin_code === OWNER_RESERVED_PIN) await requireOwnMember(id, await requireUserId())
    const columns = {
      ...changed,
      ...(permissions !== undefined && { permissions: normalizeMemberPermissionOverrides(permissions) }),
      ...(job_role_id !== undefined && { job_role_id: normalizeUuid(job_role_id) }),
      ...(department_id !== undefined && { department_id: normalizeUuid(department_id) }),
      ...(location_id !== undefined && { location_id: normalizeUuid(location_id, getCurrentLocationId()) }),
    }
    const member = await change(id, { loaded, changed: columns })
    if (changed.pin_code || job_role_id || changed.email) void sendTeamMemberAccessEmail(member)
    return member
  })

export const toggleTeamMemberStatus = (id: string, isActive: boolean): Promise<TeamMember> =>
  logFailure('Error toggling team member status:', () =>
    change(id, { loaded: {}, changed: { is_active: isActive } }),
  )

export const deleteTeamMember = (id: string): Promise<boolean> =>
  logFailure('Error deleting team member:', async () => {
    const own = { id, business_owner_id: await requireUserId() }
    await requireMayChange(id, { is_active: false })
    await supabase.from('team_members').delete().match(own).throwOnError()
    await teamSyncService.removeCachedTeamMember(id)
    return true
  })

export const generateUniquePin = (): Promise<string> =>
  logFailure('Error generating unique PIN:', async () => {
    const { data } = await supabase
      .rpc('generate_unique_pin', { p_owner_id: await requireUserId() })
      .throwOnError()
    if (!data) throw new Error('Unable to generate unique PIN. Please try again.')
    return data
  })
