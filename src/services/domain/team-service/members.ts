import type { PostgrestSingleResponse } from '@supabase/supabase-js'

import { randomUUID } from '@/services/platform/device/random'
import { supabase } from '@/services/platform/supabase'
import type { Database } from '@/types/database'
import type { TeamMember } from '@/types/team'
import { logFailure } from '@/utils/errors'
import { isTrue } from '@/utils/is-true'

import { getCurrentLocationId } from '../location-fallback-service'
import { readAll, requireUserId } from '@/services/domain/shared/backend-reads'
import { isBusinessOwnerTeamMember, memberCanAccessLocation, OWNER_RESERVED_PIN } from '../team-owner'
import { normalizeMemberPermissionOverrides } from '@/services/domain/team-permissions'
import { teamSyncService } from '@/services/domain/team-service/offline/team-sync-service'
import { sendTeamMemberAccessEmail } from './access-email'
import { keepCopies, normalizeTeamMember, normalizeUuid, readDirectory } from './directory'
import { ensureOwnerTeamMember } from './owner-member'

type MemberTable = Database['public']['Tables']['team_members']
export type NewTeamMember = Omit<MemberTable['Insert'], 'business_owner_id'>
export type TeamMemberChanges = Omit<MemberTable['Update'], 'id' | 'business_owner_id'>

export const withRole = '*, job_role:job_roles(*)'

export const isActiveNonOwnerTeamMember = (member: TeamMember): boolean =>
  isTrue(member.is_active) && !isBusinessOwnerTeamMember(member)

// Reading

async function fetchTeamMembers(locationId: string | null): Promise<TeamMember[]> {
  const ownerId = await requireUserId()
  await ensureOwnerTeamMember()
  const rows = await readAll(() =>
    supabase
      .from('team_members')
      .select(withRole)
      .eq('business_owner_id', ownerId)
      // Never by PIN: the place of the owner between two known PINs would give the owner's away.
      .order('preferred_name')
      .order('created_at', { ascending: false }),
  )
  const members = rows.map(normalizeTeamMember)
  await keepCopies(ownerId, () => teamSyncService.replaceTeamMembers(members))
  return members.filter((member) => memberCanAccessLocation(member, locationId))
}

/** Those who may work at the location, inactive ones too; offline only the active ones. */
export async function getTeamMembers(givenLocationId?: string | null): Promise<TeamMember[]> {
  const locationId = givenLocationId || getCurrentLocationId()
  return readDirectory(
    'team members',
    () => fetchTeamMembers(locationId),
    () => teamSyncService.getCachedTeamMembers(locationId),
  )
}

export async function getTeamMemberById(id: string): Promise<TeamMember | null> {
  try {
    const ownerId = await requireUserId()
    const { data } = await supabase.from('team_members').select(withRole).eq('id', id).single().throwOnError()
    const member = normalizeTeamMember(data)
    await keepCopies(ownerId, () => teamSyncService.cacheTeamMembers([member]))
    return member
  } catch (error) {
    console.error('Error fetching team member:', error)
    return teamSyncService.getCachedTeamMemberById(id)
  }
}

// Writing: backend only

export const RESERVED_PIN_MESSAGE =
  'This PIN is reserved for the business owner. Please choose a different PIN.'
const TAKEN_PIN_MESSAGE = 'PIN code already exists. Please choose a different PIN.'

/** The row as the backend has stored it. Its rule decides whether a PIN is free: only it knows all members. */
async function storedMember({ data, error }: PostgrestSingleResponse<TeamMember>): Promise<TeamMember> {
  if (error) {
    throw error.code === '23505' && error.message.includes('pin_code') ? new Error(TAKEN_PIN_MESSAGE) : error
  }
  const member = normalizeTeamMember(data)
  // A PIN is looked up in the copy first: a new one must work at once, and an old one no longer.
  await keepCopies(member.business_owner_id, () => teamSyncService.cacheTeamMembers([member]))
  return member
}

/** With an id drawn beforehand, a second attempt after a lost answer stores the member once. */
export const createTeamMember = (fields: NewTeamMember): Promise<TeamMember> =>
  logFailure('Error creating team member:', async () => {
    const locationId = getCurrentLocationId()
    const ownerId = await requireUserId()
    if (fields.pin_code === OWNER_RESERVED_PIN) throw new Error(RESERVED_PIN_MESSAGE)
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
    const member = await storedMember(
      await supabase.from('team_members').upsert(row).select(withRole).single(),
    )
    void sendTeamMemberAccessEmail(member)
    return member
  })

async function updateRow(id: string, ownerId: string, changes: TeamMemberChanges): Promise<TeamMember> {
  const own = { id, business_owner_id: ownerId }
  return storedMember(
    await supabase.from('team_members').update(changes).match(own).select(withRole).single(),
  )
}

async function requireOwnMember(id: string, ownerId: string): Promise<void> {
  const { data } = await supabase
    .from('team_members')
    .select('user_id, business_owner_id')
    .match({ id, business_owner_id: ownerId })
    .single()
    .throwOnError()
  if (data.user_id !== ownerId) throw new Error(RESERVED_PIN_MESSAGE)
}

/** An empty location becomes the current one; a field that is not given stays as it is. */
export const updateTeamMember = (id: string, changes: TeamMemberChanges): Promise<TeamMember> =>
  logFailure('Error updating team member:', async () => {
    const ownerId = await requireUserId()
    if (changes.pin_code === OWNER_RESERVED_PIN) await requireOwnMember(id, ownerId)
    const { permissions, job_role_id, department_id, location_id } = changes
    const member = await updateRow(id, ownerId, {
      ...changes,
      ...(permissions !== undefined && { permissions: normalizeMemberPermissionOverrides(permissions) }),
      ...(job_role_id !== undefined && { job_role_id: normalizeUuid(job_role_id) }),
      ...(department_id !== undefined && { department_id: normalizeUuid(department_id) }),
      ...(location_id !== undefined && { location_id: normalizeUuid(location_id, getCurrentLocationId()) }),
    })
    if (changes.pin_code || job_role_id) void sendTeamMemberAccessEmail(member)
    return member
  })

export const toggleTeamMemberStatus = (id: string, isActive: boolean): Promise<TeamMember> =>
  logFailure('Error toggling team member status:', async () =>
    updateRow(id, await requireUserId(), { is_active: isActive }),
  )

export const deleteTeamMember = (id: string): Promise<boolean> =>
  logFailure('Error deleting team member:', async () => {
    const own = { id, business_owner_id: await requireUserId() }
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
