import './register-settings'

import { randomUUID } from 'node:crypto'

import { takeOverRegister } from '@/services/app/session/sign-out'
import { preloadStartupData } from '@/services/app/startup/preload'
import { refreshAndPublishCatalogSnapshot } from '@/services/app/catalog-snapshot-runtime'
import { BUILT_IN_ROLE_TEMPLATES } from '@/services/domain/team-permissions'
import { teamService } from '@/services/domain/team-service'
import { clockInWithPin } from '@/services/domain/team-service/clock-in'
import { queryClient } from '@/services/platform/query-client'
import { supabase } from '@/services/platform/supabase'
import { useAuthStore } from '@/store/useAuthStore'
import { useLocationStore } from '@/store/useLocationStore'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import { useTeamStore } from '@/store/useTeamStore'
import type { Location } from '@/types/location'
import type { BusinessProfile } from '@/types/profile'
import type { PermissionResource, PermissionSet, TeamMember } from '@/types/team'

import { signUpOwner } from './backend'

/** A new business on the backend, with a complete profile and one location. `client` is its owner elsewhere. */
export async function foundShop(profile: Partial<BusinessProfile> = {}) {
  const owner = await signUpOwner()
  const complete = {
    username: 'Olive Okoro',
    mobile_number: '+255754210336',
    business_name: 'Olive Kitchen',
    business_type: 'Restaurant',
    location_type: 'Online',
    country_id: 'TZ',
  }
  await owner.client
    .from('profiles')
    .update({ ...complete, ...profile })
    .eq('id', owner.userId)
    .throwOnError()
  const place = { name: 'Market Street', is_default: true }
  const { data } = await owner.client.from('pos_locations').insert(place).select().single().throwOnError()
  const location = data as Location

  /** Gives the id of the new row. */
  async function add(table: string, row: object): Promise<string> {
    const id = randomUUID()
    await owner.client
      .from(table)
      .insert({ id, ...row })
      .throwOnError()
    return id
  }
  /** What the backend has. */
  const read = async (table: string, match = {}) =>
    (await owner.client.from(table).select().match(match).throwOnError()).data

  return { ...owner, location, locationId: location.id, add, read }
}

/** This register after its start in a new shop: signed in, loaded, online, with the owner at it. */
export async function signInToShop(profile?: Partial<BusinessProfile>) {
  const shop = await foundShop(profile)
  const { userId, locationId, location, email, password } = shop
  const { data, error } = await supabase.auth.signInWithPassword({ email, password })
  if (error) throw error
  await takeOverRegister(userId, queryClient)
  useAuthStore.getState().setUser(data.user)
  useLocationStore.setState({ currentLocation: location, locations: [location] })

  const loaded = await preloadStartupData({ userId, locationId, report: () => undefined })
  if (!loaded.success) throw new Error(loaded.error)
  const { decision, setDecision } = usePosRuntimePolicyStore.getState()
  setDecision({ ...decision, mode: 'online-verified' })

  /** Brings items, categories and the like that were added on the backend onto the register. */
  const loadCatalog = () => refreshAndPublishCatalogSnapshot(userId, locationId)
  return { ...shop, loadCatalog }
}

export type Shop = Awaited<ReturnType<typeof signInToShop>>

type Rights = { [Resource in PermissionResource]?: Partial<PermissionSet[Resource]> }

let lastPin = 2000

/** A new member of the signed-in shop: of a built-in role, or of one with just these rights. */
export async function hire(
  role: 'manager' | 'cashier' | 'staff' | Rights,
  name = 'Ada',
): Promise<TeamMember> {
  const { data } = await supabase.auth.getSession()
  const business_owner_id = data.session!.user.id
  const template = BUILT_IN_ROLE_TEMPLATES.find(({ key }) => key === role)
  const row = {
    name: template?.name ?? `Role ${lastPin}`,
    level: template?.level ?? 10,
    permissions: template?.permissions ?? role,
    business_owner_id,
  }
  const existing = await supabase.from('job_roles').select('id').match({ name: row.name, business_owner_id })
  const { id: job_role_id } =
    existing.data?.[0] ??
    (await supabase.from('job_roles').insert(row).select('id').single().throwOnError()).data
  // The owner's PIN is drawn by chance.
  const taken = (await supabase.from('team_members').select('pin_code').throwOnError()).data
  do lastPin++
  while (taken.some(({ pin_code }) => pin_code === String(lastPin)))
  const member = { preferred_name: name, pin_code: String(lastPin), job_role_id, business_owner_id }
  const hired = await supabase.from('team_members').insert(member).select().single().throwOnError()

  const [teamMembers, jobRoles] = await Promise.all([teamService.getTeamMembers(), teamService.getJobRoles()])
  useTeamStore.setState({ teamMembers, jobRoles, clockGateHasTeamMembers: true })
  return hired.data as TeamMember
}

/** Hires a member, who clocks in with the PIN: `workAs('cashier')`, `workAs({ inventory: { read: true } })`. */
export async function workAs(...member: Parameters<typeof hire>): Promise<TeamMember> {
  const hired = await hire(...member)
  const answer = await clockInWithPin(hired.pin_code)
  if ('error' in answer) throw new Error(answer.error)
  return hired
}
