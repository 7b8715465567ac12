/*
 * Tests how a business profile is read and changed while the backend is reachable, unreachable or
 * loses a request. Changes that cannot be sent wait in an outbox on the device, and the next read
 * sends them first. The tests look at both sides: the device through getProfile, the backend
 * directly through supabase.
 */
import { failNext, goOffline, goOnline, readOutbox, signInNewOwner } from '@test/owner-session'

import { signUpOwner } from '@test/backend'
import { safeExecuteQuery } from '@/services/platform/database/engine'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { getAuthDataFromSQLite, storeAuthDataInSQLite } from '@/services/platform/offline-auth'
import { supabase } from '@/services/platform/supabase'

import { createDefaultUnitsForUser } from '@/services/domain/pos-service/default-units'
import {
  checkUsernameAvailability,
  getProfile,
  initializeNewUser,
  type ProfileChanges,
  updateProfile,
} from './index'

const shop = {
  username: 'Asha',
  business_name: 'Asha Foods',
  location_type: 'Physical location',
  city: 'Tanga',
}

let user: string
beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  // A new owner for each test, so that no profile or waiting change of an earlier one is met.
  user = await signInNewOwner()
})
afterEach(goOnline)

/**
 * Goes past the functions under test, to see what has really arrived.
 */
const readBackend = async () => (await supabase.from('profiles').select('*').eq('id', user).single()).data
/** As the owner does on another device. */
const changeElsewhere = (change: ProfileChanges) =>
  supabase.from('profiles').update(change).eq('id', user).throwOnError()

test('what the backend holds can be read without it', async () => {
  goOffline()
  // Nothing has been read on this device yet, so there is nothing to show offline.
  expect(await getProfile(user)).toBeNull()
  await goOnline()
  await changeElsewhere(shop)
  // This read while online is what leaves the copy for the offline one below.
  const read = await getProfile(user)
  goOffline()
  expect(await getProfile(user)).toMatchObject({ ...shop, updated_at: read!.updated_at })
})

test('a read that fails again and again on a new device is no answer', async () => {
  await changeElsewhere(shop)
  // Fails twice, since the second read must not take the first failure for an empty profile
  // either.
  for (let reads = 0; reads < 2; reads++) {
    await failNext(user, 'GET', 'profiles', 'drop')
    expect(await getProfile(user)).toBeNull()
  }
  expect(await getProfile(user)).toMatchObject(shop)
})

/**
 * Lets requests through again and reports the network, but sends nothing itself: the read that
 * follows has to deliver the change.
 */
function comeBackOnline() {
  jest.mocked(fetch).mockRestore()
  reportNetworkState({ isConnected: true, isInternetReachable: true })
}

test.each([
  { why: 'made offline', goAway: async () => goOffline(), comeBack: comeBackOnline },
  { why: 'lost on its way', goAway: () => failNext(user, 'POST', 'profiles', 'drop'), comeBack: () => {} },
])('a change that was $why reaches the backend before the next read', async ({ goAway, comeBack }) => {
  await updateProfile(user, { ...shop, mobile_number: '0740000000' })
  await goAway()
  const changed = { ...shop, city: null, mobile_number: '0750000000' }
  // The answer already contains the change, including the city set to null, though the backend has
  // not got it.
  expect(await updateProfile(user, { city: null, mobile_number: '0750000000' })).toMatchObject(changed)
  expect(await readOutbox()).toHaveLength(1)
  comeBack()
  // Touches another column than the waiting change, so both have to survive when that is sent.
  await changeElsewhere({ business_type: 'Retail' })

  expect(await getProfile(user)).toMatchObject({ ...changed, business_type: 'Retail' })
  expect(await readBackend()).toMatchObject({ ...changed, business_type: 'Retail' })
  expect(await readOutbox()).toEqual([])
})

test('while a change cannot be sent, nothing that is read undoes it', async () => {
  await updateProfile(user, shop)
  await failNext(user, 'POST', 'profiles', 'drop')
  await updateProfile(user, { city: 'Moshi' })
  // The read first tries to send the waiting change, and this makes that fail too. The device
  // keeps showing Moshi while the backend still has Tanga; the next read gets it through.
  await failNext(user, 'POST', 'profiles', 'drop')
  expect(await getProfile(user)).toMatchObject({ ...shop, city: 'Moshi' })
  expect(await readBackend()).toMatchObject(shop)
  expect(await getProfile(user)).toMatchObject({ city: 'Moshi' })
  expect(await readBackend()).toMatchObject({ city: 'Moshi' })
})

test('a change that the backend refuses is a failure, and does not stay', async () => {
  const other = await signUpOwner()
  // The id makes the name unique in the backend, so that only this test can clash with it.
  const username = `Neema ${other.userId}`
  await other.client.from('profiles').update({ username }).eq('id', other.userId).throwOnError()
  await updateProfile(user, shop)
  expect(await updateProfile(user, { username })).toBeNull()
  // Offline the answer comes from the device, which shows that the refused name was not kept
  // there.
  goOffline()
  expect(await getProfile(user)).toMatchObject(shop)
})

test('a username is free while no profile has exactly it, and only if the backend can tell', async () => {
  const other = await signUpOwner()
  const [own, theirs] = [`Asha ${user}`, `Neema ${other.userId}`]
  await changeElsewhere({ username: own })
  await other.client.from('profiles').update({ username: theirs }).eq('id', other.userId).throwOnError()
  // The comparison is exact: the owner's own name counts as taken, while another case or a leading
  // space makes a different name.
  const asked = [own, theirs, theirs.toLowerCase(), ` ${theirs}`]
  expect(await Promise.all(asked.map(checkUsernameAvailability))).toEqual([false, false, true, true])
  goOffline()
  // The same name was free a moment ago. Without the backend the answer is no, because nobody can
  // tell.
  expect(await checkUsernameAvailability(theirs.toLowerCase())).toBe(false)
})

test('a new business gets its units, and the offline sign-in its profile', async () => {
  // The sign-in is stored without a profile; the last check finds it filled in.
  await storeAuthDataInSQLite({ id: user })
  expect(await initializeNewUser(user, shop)).toMatchObject({ id: user, ...shop })
  expect(await createDefaultUnitsForUser(user)).toHaveLength(6)
  const { data: units } = await supabase.from('pos_units').select('name').eq('user_id', user)
  expect(units).toHaveLength(6)
  expect(await getAuthDataFromSQLite()).toMatchObject({ profile_data: shop })
})

test.each([
  { why: 'online', isOnline: true, result: { success: true } },
  { why: 'offline', isOnline: false, result: null },
])('a device that cannot write, $why', async ({ isOnline, result }) => {
  // With the table renamed, statements on profiles fail on the device. Online the backend still
  // takes the change; offline it can be kept nowhere, so the result is null.
  await safeExecuteQuery('ALTER TABLE profiles RENAME TO unreachable')
  if (!isOnline) goOffline()
  expect(await updateProfile(user, shop)).toEqual(result)
  await safeExecuteQuery('ALTER TABLE unreachable RENAME TO profiles')
})
