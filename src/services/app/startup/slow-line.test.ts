/*
 * Checks how many answers in turn a start and the setup of a business wait for. The backend's
 * answers are held back, and each inner list given to `expectTrips` names the requests that go out
 * together before the next group can follow. A second start of the same user must ask for nothing,
 * because it opens from what the first one left on the device.
 */
import { goOnline, signInNewOwner } from '@test/owner-session'

import { stopAnswers } from '@test/late-answers'
import { readProfileForSetup, saveBusiness } from '@/services/app/business-setup'
import { LocationService } from '@/services/domain/location-service'
import { createDefaultUnitsForUser } from '@/services/domain/pos-service/default-units'
import { getProfile } from '@/services/domain/profile-service'
import { clearAllOfflineDatabaseData } from '@/services/platform/database/wipe'
import { supabase } from '@/services/platform/supabase'
import { useAuthStore } from '@/store/useAuthStore'
import { useLocationStore } from '@/store/useLocationStore'

import { createStartupMachine } from './machine'
import { preloadStartupData } from './preload'

let userId: string

// The device is emptied first, so the first start cannot open from a cache. The profile and the
// location are created before a test holds answers back, so their requests are not counted.
beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  await clearAllOfflineDatabaseData()
  userId = await signInNewOwner()
  useAuthStore.getState().setUser((await supabase.auth.getUser()).data.user)
  await supabase.from('profiles').upsert({ id: userId, business_name: 'Mama Asha' }).throwOnError()
  await LocationService.createLocation({ name: 'Harbour' }, userId)
})
afterEach(async () => {
  await goOnline()
  useLocationStore.getState().clearLocationData()
  await supabase.auth.signOut({ scope: 'local' })
})

/** From the answer to the password to the first item that can be sold. */
async function start(signInVersion: number) {
  // The subscription is made before `follow`, so the change to `loading-data` cannot be missed.
  // With a single location there is nothing to choose, and the machine gets there without a
  // person.
  const machine = createStartupMachine()
  const loading = new Promise((resolve) => {
    machine.state.subscribe(({ initState }) => initState === 'loading-data' && resolve(initState))
  })
  await machine.initializeApp()
  machine.follow({
    isAuthInitialized: true,
    userId,
    locationId: null,
    signInVersion,
    isOnboarding: false,
    isFollowingLink: false,
    isOnline: true,
    loadingScreenActive: false,
    signOut: async () => true,
    setForceOffline: () => undefined,
  })
  await loading
  await machine.prepareDataLoad()
  // Read only after `prepareDataLoad`, so that the preload gets the location which the machine has
  // settled on.
  const { loadLocationId: locationId } = machine.state.getState()
  return preloadStartupData({ userId, locationId, report: () => undefined })
}

test('a new device waits for three answers in turn, and one that was used before for none', async () => {
  await createDefaultUnitsForUser(userId)
  const line = stopAnswers()
  // Not awaited yet: the start cannot finish until `expectTrips` has let its answers through.
  const first = start(1)
  await line.expectTrips([
    ['pos_locations'],
    [
      'customers',
      'job_roles',
      'location_pos_policies',
      'location_ticket_action_policies',
      'pos_item_modifier_groups',
      'pos_modifier_groups',
      'pos_units',
      'profiles',
      'rpc/catalog_changes',
      'rpc/ensure_owner_team_member',
    ],
    ['pos_categories', 'pos_departments', 'pos_discounts', 'pos_items', 'pos_units', 'team_members'],
  ])
  expect(await first).toMatchObject({ success: true })
  // Version 0 stands for a restored session. The data comes from the device, and the empty `asked`
  // below shows that no request went out.
  expect(await start(0)).toMatchObject({ success: true, hydratedFromCache: true })
  expect(line.asked).toEqual([])
})

test('a new account waits for one answer before its first question, and for three after its last', async () => {
  // This second owner has neither the profile nor the location from `beforeEach`. The location
  // store is cleared so that nothing of the first owner remains in it.
  const founder = await signInNewOwner()
  useLocationStore.getState().clearLocationData()
  const line = stopAnswers()
  // The screens around the wizard ask too.
  const asked = Promise.all([readProfileForSetup(founder), getProfile(founder), getProfile(founder)])
  // Three reads were started above, but only two requests may go out.
  await line.expectTrips([['profiles', 'profiles']])
  const [stored] = await asked

  const record = { username: 'Asha', business_name: 'Mama Asha', business_type: 'Retail' }
  const saving = saveBusiness(founder, { stored, record, ownerPasscode: '4444' })
  // The profile has to be answered before the location, the units and the owner's team member are
  // asked for.
  await line.expectTrips([
    ['profiles'],
    ['pos_locations', 'pos_units', 'rpc/ensure_owner_team_member'],
    ['pos_locations', 'pos_locations', 'pos_units', 'team_members'],
  ])
  expect(await saving).toMatchObject({ profile: record, locationId: expect.any(String) })
  expect(line.asked).toEqual([])
})
