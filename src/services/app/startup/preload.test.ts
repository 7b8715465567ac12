/*
 * Loads a shop's start-up data and checks what the stores and the query cache hold afterwards: on
 * an empty device, from the device's own data, offline, and when a single read fails. `openShop`
 * wipes the device and builds a shop in the backend, `preload` runs the load, and `restart` drops
 * what is in memory while the device's database stays. A second `preload` after `restart`
 * therefore shows what the device can do by itself. `openShop` has to come first in each test,
 * because it sets the `userId` and `locationId` that the other helpers read.
 */
import { failNext, goOffline, goOnline, signInNewOwner } from '@test/owner-session'
import { catalogReadsBegun } from '@/services/app/catalog-snapshot-service'
import { subscribeToCatalogChanges } from '@/services/app/feeds/catalog'
import { LocationService } from '@/services/domain/location-service'
import { createDefaultUnitsForUser } from '@/services/domain/pos-service/default-units'
import { getUnits } from '@/services/domain/pos-service/units'
import { getProfile } from '@/services/domain/profile-service'
import { teamService } from '@/services/domain/team-service'
import { clearAllOfflineDatabaseData } from '@/services/platform/database/wipe'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { randomUUID } from '@/services/platform/device/random'
import { setForcedOfflineMode } from '@/services/platform/network-mock'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { supabase } from '@/services/platform/supabase'
import { useAppStore } from '@/store/useAppStore'
import { useAuthStore } from '@/store/useAuthStore'
import { useLocationStore } from '@/store/useLocationStore'
import { usePOSDataStore } from '@/store/usePOSDataStore'
import { useTeamStore } from '@/store/useTeamStore'
import type { CatalogItem, Category, Discount } from '@/types/catalog'

import { preloadStartupData, refreshStartupData } from './preload'

let userId: string
let locationId: string

/**
 * Drops the progress reports; the test about a first start without a backend passes its own
 * `report` to see them.
 */
const preload = () => preloadStartupData({ userId, report: () => undefined })

/**
 * Undefined until a load has filled this key, so a check on it after `restart` cannot pass on
 * leftovers.
 */
const shownItems = () =>
  queryClient.getQueryData<CatalogItem[]>(queryKeys.items.list({ includeInactive: false, locationId }))

/** Clears all that a restart of the app forgets. The location's store is saved on the device, and stays. */
function restart() {
  queryClient.clear()
  useTeamStore.getState().clearTeamData()
  useAppStore.getState().clearUserProfile()
  // `setState` merges, so `lastItemsSync` survives the restart, and the first test can compare it.
  usePOSDataStore.setState({ isInitialDataLoaded: false, activeCategories: [], activeDiscounts: [] })
}

/** A new owner's shop that sells one item for 1000, on a device without data. */
async function openShop() {
  // `restart` leaves the database alone, so the rows of an earlier test would still be there.
  await clearAllOfflineDatabaseData()
  userId = await signInNewOwner()
  // The load depends on the user in this store, not just on the client's session: the last test
  // empties it to cancel a load.
  useAuthStore.getState().setUser((await supabase.auth.getUser()).data.user)
  await supabase.from('profiles').upsert({ id: userId, business_name: 'Mama Asha' }).throwOnError()
  const location = await LocationService.getOrCreateDefaultLocation(userId)
  locationId = location.id
  // Creating the location may have left traces in the store. Emptied, it makes the load find the
  // location by itself.
  useLocationStore.setState({ currentLocation: null, locations: [] })

  const own = { user_id: userId, location_id: locationId }
  // Ids are made here so that the rows can name each other before they are sent: the item its
  // category, the variation its item.
  const [category_id, item_id] = [randomUUID(), randomUUID()]
  const variation = { id: randomUUID(), item_id, name: 'Regular', price: 1000, ...own }
  const breads = { id: randomUUID(), name: 'Breads', ...own }
  const flat = { id: category_id, parent_id: breads.id, name: 'Flat', ...own }
  await supabase.from('pos_categories').insert([breads, flat]).throwOnError()
  await supabase
    .from('pos_items')
    .insert({ id: item_id, name: 'Chapati', price: 1000, category_id, ...own })
    .throwOnError()
  await supabase.from('pos_variations').insert(variation).throwOnError()
  await supabase
    .from('pos_discounts')
    .insert({ name: 'Friends', type: 'percentage', amount: 10, ...own })
    .throwOnError()
  // This id comes from the backend, so the row is read back for the link to the item.
  const { data: group } = await supabase
    .from('pos_modifier_groups')
    .insert({ name: 'Spread', ...own })
    .select()
    .single()
    .throwOnError()
  await supabase
    .from('pos_item_modifier_groups')
    .insert({ item_id, group_id: group.id, user_id: userId })
    .throwOnError()
  return variation
}

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
})
// The switch and the connection are both restored, or the next test could not build its shop.
afterEach(async () => {
  setForcedOfflineMode(false)
  await goOnline()
  restart()
})
afterAll(() => supabase.auth.signOut({ scope: 'local' }))

test('a register loads from the backend once, and then opens without a request', async () => {
  const variation = await openShop()
  // As the set-up of a business does. Else the roles are made while the load reads them, and the units after it.
  await createDefaultUnitsForUser(userId)
  await supabase.rpc('ensure_owner_team_member', { owner_user_id: userId }).throwOnError()
  // The counter keeps running across tests, so only differences from this value mean something.
  const readsBefore = catalogReadsBegun()
  const first = await preload()
  expect(catalogReadsBegun() - readsBefore).toBe(1)
  // Breads and its child Flat both count, which makes two categories.
  expect(first).toMatchObject({
    success: true,
    readiness: { profile: 'fresh', items: 'fresh', team: 'fresh' },
    cachedData: { categories: 2, items: 1, discounts: 1 },
  })
  expect(first.hydratedFromCache).toBeUndefined()
  // Without them, the first customer's chapati would be sold without its spread.
  const withOptions = queryKeys.modifiers.list({ itemIdsWithModifiers: true })
  expect(queryClient.getQueryData(withOptions)).toEqual([variation.item_id])

  restart()
  const syncedAt = usePOSDataStore.getState().lastItemsSync
  // From here on a single request fails the test: the first load must have stored everything the
  // second one needs.
  const requests = jest.spyOn(globalThis, 'fetch')
  const second = await preload()
  expect(requests).not.toHaveBeenCalled()
  expect(second).toMatchObject({ success: true, hydratedFromCache: true, cachedData: first.cachedData })
  expect(useAppStore.getState().userProfile?.business_name).toBe('Mama Asha')
  expect(queryClient.getQueryData(withOptions)).toEqual([variation.item_id])
  // `is_taxable` was not among the inserted fields, and still has to come back from the device as
  // a true boolean.
  expect(shownItems()).toMatchObject([{ is_taxable: true, variations: [{ id: variation.id, price: 1000 }] }])
  // The categories were inserted as flat rows linked by `parent_id`; the hierarchy nests Flat
  // under Breads.
  const tree = queryClient.getQueryData<Category[]>(queryKeys.categories.hierarchy(locationId))
  expect(tree).toMatchObject([{ name: 'Breads', subcategories: [{ name: 'Flat' }] }])
  const discounts = queryClient.getQueryData<Discount[]>(queryKeys.discounts.active(locationId))
  expect(discounts).toMatchObject([{ name: 'Friends', displayValue: '10%' }])
  // A start from the device does not make its prices any newer.
  expect(usePOSDataStore.getState()).toMatchObject({ isInitialDataLoaded: true, lastItemsSync: syncedAt })

  // Now the backend says 1200 while the device still has 1000. The refresh has to replace the
  // shown price, with the feed subscribed at the same time.
  await supabase.from('pos_variations').update({ price: 1200 }).eq('id', variation.id).throwOnError()
  const unsubscribe = subscribeToCatalogChanges({ userId, locationId })
  expect(await refreshStartupData({ userId, report: () => undefined })).toMatchObject({ success: true })
  unsubscribe()
  // Closes the realtime connection, which would otherwise outlive the test.
  await supabase.realtime.disconnect()
  expect(shownItems()).toMatchObject([{ variations: [{ price: 1200 }] }])
  // The start from the device and its feed have shared one read.
  expect(catalogReadsBegun() - readsBefore).toBe(2)
})

test('offline, the shop of an owner who works alone opens', async () => {
  await openShop()
  await preload()
  restart()
  // Comes after a complete load, so the device knows that the owner has no staff. That is what
  // opens the shop without a clock-in; without a connection the refresh has to succeed as well.
  goOffline()
  expect(await preload()).toMatchObject({
    success: true,
    readiness: { team: 'cached' },
    teamGate: { hasTeamMembers: false, requiresClockIn: false },
  })
  expect(await refreshStartupData({ userId, report: () => undefined })).toMatchObject({ success: true })
})

/**
 * Written out here, so a change of the wording has to be made in this place too.
 */
const noServer =
  'Unable to reach the server and this device has no offline cache yet. Check your connection and try again.'

// `state` is what the device reports about its network, which need not match what requests do: in
// two cases it claims a full connection. A null `isInternetReachable` means that it is not known
// yet.
test.each([
  { why: 'known to be offline', state: { isConnected: false, isInternetReachable: false }, says: noServer },
  { why: 'believed to be online', state: { isConnected: true, isInternetReachable: null }, says: noServer },
  {
    why: 'a line that answers nothing',
    state: { isConnected: true, isInternetReachable: true },
    failure: new DOMException('signal is aborted without reason', 'AbortError'),
    says: noServer,
  },
  {
    why: 'offline by the switch',
    state: { isConnected: true, isInternetReachable: true },
    isForced: true,
    says: /Connect to the internet once to load this device\.$/,
  },
])('a first start without a backend says why it cannot: $why', async ({ state, isForced, failure, says }) => {
  // No `preload` follows the wipe, so there is nothing on the device to fall back on.
  await openShop()
  goOffline()
  // Comes after `goOffline`, so that this failure decides how requests end. The reported state
  // follows for the same reason.
  if (failure) jest.mocked(fetch).mockRejectedValue(failure)
  reportNetworkState(state)
  setForcedOfflineMode(isForced === true)
  const report = jest.fn()
  const { success, error } = await preloadStartupData({ userId, report })
  expect(success).toBe(false)
  expect(error).toMatch(says)
  // The last report carries the same text as the result, so the cover and the caller tell the same
  // story.
  expect(report).toHaveBeenLastCalledWith('Failed to load data', undefined, error)
})

test('what an emptied device remembers of an earlier load opens no empty shop', async () => {
  await openShop()
  await preload()
  // Wipes the database but not the stores, which may still remember that a load once succeeded.
  await clearAllOfflineDatabaseData()
  restart()
  // Other screens have brought back a part of it.
  await Promise.all([getProfile(userId), getUnits(userId), teamService.getTeamMembers(locationId)])
  // 'fresh' is the point: profile, units and team alone must not pass for a complete cache, or the
  // shop would open without items.
  expect(await preload()).toMatchObject({ success: true, readiness: { items: 'fresh' } })
  expect(shownItems()).toHaveLength(1)
})

test('a register to which the staff never came does not open without them', async () => {
  await openShop()
  // A failed team read fails the whole load. The next attempt has to fetch the team, not take its
  // absence for an owner who works alone.
  await failNext(userId, 'GET', 'team_members')
  expect(await preload()).toMatchObject({ success: false })
  restart()
  expect(await preload()).toMatchObject({ success: true, readiness: { team: 'fresh' } })
})

test('a business whose profile cannot be read is not taken for a new one', async () => {
  await openShop()
  await failNext(userId, 'GET', 'profiles')
  expect(await preload()).toMatchObject({ success: false })
  // No `restart` in between: the failed attempt must not have left an empty profile in memory that
  // this one would accept.
  expect(await preload()).toMatchObject({ success: true })
  expect(useAppStore.getState().userProfile?.business_name).toBe('Mama Asha')
})

test('customers that cannot be read keep no shop closed', async () => {
  await openShop()
  // Unlike the team and the profile, customers are optional: the failure shows up as 'skipped' and
  // the load still succeeds.
  await failNext(userId, 'GET', 'customers')
  expect(await preload()).toMatchObject({ success: true, readiness: { customers: 'skipped' } })
})

test('a load that outlives its session brings nothing back', async () => {
  await openShop()
  const loading = preload()
  // The load is under way and not awaited. The backend client keeps its session, so requests may
  // still succeed; the profile must stay out of the store all the same.
  useAuthStore.getState().setUser(null)
  expect(await loading).toMatchObject({ success: false, error: 'Data preload was cancelled' })
  expect(useAppStore.getState().userProfile).toBeNull()
})
