/*
 * Signs in by PIN against a backend and the copies on the device, with the network switched off
 * halfway through each test. What was learned online must still hold offline: who may work here,
 * with which rights, and who was deleted. Each test starts from a wiped device, a new owner and
 * one open shop, whose location is the default for hired members.
 */
import { goOffline, goOnline, openShop, signInNewOwner } from '@test/owner-session'
import { until } from '@test/until'

import { getDebugLogs } from '@/services/platform/database/engine'
import { clearAllOfflineDatabaseData } from '@/services/platform/database/wipe'
import { randomUUID } from '@/services/platform/device/random'
import { supabase } from '@/services/platform/supabase'

import { teamService } from './index'
import { teamSyncService } from './offline/team-sync-service'

let harbour: string

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  await clearAllOfflineDatabaseData()
  await signInNewOwner()
  harbour = openShop()
})
afterEach(goOnline)

/**
 * Fields in the second argument replace the defaults, so a member can be hired for another
 * location or as inactive.
 */
const hire = (pin_code: string, over: object = {}) =>
  teamService.createTeamMember({ preferred_name: 'Ada', pin_code, location_id: harbour, ...over })

/**
 * Goes past teamService, so this device does not learn of the deletion until it hears from the
 * backend.
 */
const dismissElsewhere = (id: string) => supabase.from('team_members').delete().eq('id', id).throwOnError()

const signIn = async (pin: string, locationId?: string) =>
  (await teamService.authenticateWithPin(pin, locationId))?.id

test('a PIN opens the register to who may work here, then without a network too', async () => {
  await teamService.ensureOwnerTeamMember('1000')
  const ada = await hire('1111')
  await hire('2222', { location_id: randomUUID() })
  await hire('3333', { is_active: false })
  // Of the four, only 1111 may work here: 2222 belongs to another location, 3333 is inactive and
  // 4444 is nobody's PIN.
  const signInAll = () => Promise.all(['1111', '2222', '3333', '4444'].map((pin) => signIn(pin)))
  expect(await signInAll()).toEqual([ada.id, undefined, undefined, undefined])
  // The location is a random one, since the owner may sign in anywhere.
  const owner = await signIn('1000', randomUUID())
  expect(owner).toBeDefined()

  goOffline()
  expect(await signInAll()).toEqual([ada.id, undefined, undefined, undefined])
  expect(await signIn('1000')).toBe(owner)
  // Ada's copy is on the device, but it must not open a register at another location.
  expect(await signIn('1111', randomUUID())).toBeUndefined()

  const logged = JSON.stringify([
    await getDebugLogs(),
    ...(['log', 'warn', 'error'] as const).map((method) => jest.mocked(console[method]).mock.calls),
  ])
  // Shows that the log was filled at all; the next check would also pass on an empty one.
  expect(logged).toContain('Cached PIN auth successful')
  expect(logged).not.toMatch(/"(1111|2222|4444|1000)"/)
})

test('who was hired at another register under a new role has its rights at every PIN', async () => {
  const role = { id: randomUUID(), name: 'Runner', permissions: { pos: { charge_cart: true } } }
  await supabase.from('job_roles').insert(role).throwOnError()
  const ada = { preferred_name: 'Ada', pin_code: '1111', job_role_id: role.id }
  // Role and member are inserted past this register, so the rights have to arrive together with
  // the member at the first sign-in. The second check, offline, depends on what that sign-in
  // stored.
  await supabase.from('team_members').insert(ada).throwOnError()
  const mayCharge = async () =>
    teamService.hasPermission(await teamService.authenticateWithPin('1111'), 'pos', 'charge_cart')
  expect(await mayCharge()).toBe(true)
  goOffline()
  expect(await mayCharge()).toBe(true)
})

test('who has left signs in no more once the backend was heard', async () => {
  const ada = await hire('1111')
  expect(await signIn('1111')).toBe(ada.id)
  // The next sign-in may still succeed. It also starts the refresh that removes the copy, hence
  // the repeated tries below.
  await dismissElsewhere(ada.id)
  // The copy answers while the backend is asked.
  await until(async () => !(await signIn('1111')))
  goOffline()
  expect(await signIn('1111')).toBeUndefined()
})

test.each([
  {
    why: 'the staff list was read',
    act: (id: string) => dismissElsewhere(id).then(() => teamService.getTeamMembers()),
  },
  { why: 'a full sync', act: (id: string) => dismissElsewhere(id).then(teamSyncService.fullSync) },
  { why: 'the deletion at this register', act: (id: string) => teamService.deleteTeamMember(id) },
])('a deleted member does not sign in offline after $why', async ({ act }) => {
  const market = randomUUID()
  // Ben works at another location and is not deleted. He must still sign in at the end, which
  // shows that the act removed Ada's copy and did not simply empty the device.
  const [ada, ben] = [await hire('1111'), await hire('2222', { location_id: market })]
  await teamService.getTeamMembers()
  await act(ada.id)
  goOffline()
  expect([await signIn('1111'), await signIn('2222', market)]).toEqual([undefined, ben.id])
})
