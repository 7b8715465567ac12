/*
 * Runs the profile wizard against a real client session, from typed answers to stored rows. signUp
 * and fillIn bring a new owner up to the last button; each test then finishes, breaks or restarts
 * the set-up and looks at the tables, the stores and the navigation. Two cases start from a
 * profile that already has a name, where the wizard has four slides instead of five. Connectivity
 * is shared between tests and is put back after each.
 */
import { failNext, goOffline, goOnline, signInNewOwner } from '@test/owner-session'
import { answerAlert } from '@test/notices'
import { refuseReads } from '@test/refused-reads'
import { fill, press, renderScreen } from '@test/render-screen'
import { signInToShop } from '@test/shop'
import { screen, waitFor } from '@testing-library/react-native'

import { takeOverRegister } from '@/services/app/session/sign-out'
import { preloadStartupData } from '@/services/app/startup/preload'
import { UNRESTRICTED_DECISION } from '@/services/domain/pos-policy/evaluate'
import { clockInWithPin } from '@/services/domain/team-service/clock-in'
import { appEvents } from '@/services/platform/events'
import { queryClient } from '@/services/platform/query-client'
import { supabase } from '@/services/platform/supabase'
import { useAppStore } from '@/store/useAppStore'
import { useAuthStore } from '@/store/useAuthStore'
import { useLocationStore } from '@/store/useLocationStore'
import { usePOSDataStore } from '@/store/usePOSDataStore'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'

import { CompleteProfile } from './CompleteProfile'

afterEach(goOnline)

const FINISH = 'Start using Zolva'

const read = async (table: 'profiles' | 'pos_locations' | 'team_members') =>
  (await supabase.from(table).select().throwOnError()).data

/**
 * The id is returned because failNext and direct changes to the profile need to know whose
 * requests or row are meant.
 */
async function signUp() {
  const userId = await signInNewOwner()
  await takeOverRegister(userId, queryClient)
  return userId
}

/** Up to the last button. */
async function fillIn() {
  await press('Continue')
  await fill('Full Name', 'Wanjiru Kamau')
  await press(/^Country/)
  await fill('Search', 'kenya')
  await press('Kenya')
  // Spaces, the plus and the last digit do not survive: 13 digits are typed and the first 12 are
  // stored, 254712345678.
  await fill('Mobile Number', '+254 712 345 678 9')
  await press('Continue')
  await press(/^Restaurant/, 'radio')
  await fill('Business name', 'Mama Oliech')
  await press('Continue')
  await fill('Address line 1', '12 Moi Avenue')
  await fill('City', 'Nairobi')
  await fill('Postal Code', '00100')
  await press('Continue')
  // The field drops the letter and keeps four digits, so 73a195 becomes 7319 and agrees with the
  // confirmation below.
  await fill('Owner passcode', '73a195')
  await fill('Confirm owner passcode', '7319')
}

/**
 * Finishing goes on after the button press has returned, so the flag has to be waited for.
 */
const opened = () => waitFor(() => expect(useAppStore.getState().hasCompletedOnboarding).toBe(true))

test('a new account becomes a business: currency, one default location, the PIN, the data, leave to sell, then the tabs', async () => {
  await signUp()
  const { router } = await renderScreen(<CompleteProfile />)
  const order: string[] = []
  // Records whether the data was loaded at the moment of navigation; looking afterwards could not
  // tell the order.
  router.replace.mockImplementation((path) =>
    order.push(`${path}, loaded: ${usePOSDataStore.getState().isInitialDataLoaded}`),
  )
  // Each call to on returns its own unsubscribe function, kept here so that no listener outlives
  // the test.
  const stops = [
    appEvents.on(
      'profile_updated',
      ({ completedOnboarding }) => void order.push(`done: ${completedOnboarding}`),
    ),
    appEvents.on('app_initialization_complete', () => void order.push('ready')),
  ]
  await screen.findByText('1/5')
  await fillIn()
  await press(FINISH)
  await opened()
  stops.forEach((stop) => stop())

  // The profile is announced twice: first as unfinished, when only its answers are saved, then as
  // done. The tabs open between the two and with their data loaded, and readiness comes last.
  expect(order).toEqual(['done: false', '/(auth)/(tabs), loaded: true', 'done: true', 'ready'])
  expect(useAppStore.getState()).toMatchObject({ currencyCode: 'KES', isOnboardingLoading: false })
  expect(usePosRuntimePolicyStore.getState().decision).toEqual(UNRESTRICTED_DECISION)
  expect(await read('profiles')).toMatchObject([
    { mobile_number: '254712345678', business_type: 'Restaurant', city: 'Nairobi', country_id: 'KE' },
  ])
  // The register must stand at the very location that was stored, not merely at one of the same
  // name.
  const { id } = useLocationStore.getState().currentLocation!
  expect(await read('pos_locations')).toMatchObject([{ id, name: 'Mama Oliech', is_default: true }])
  expect(await read('team_members')).toMatchObject([{ preferred_name: 'Wanjiru Kamau' }])
  expect(await clockInWithPin('7319')).not.toHaveProperty('error')
})

test('the answers go into the rows that a start before the wizard has made, and the PIN works offline', async () => {
  const userId = await signUp()
  useAuthStore.getState().setUser((await supabase.auth.getUser()).data.user)
  // This start already makes a location, before any answer has been given.
  expect(await preloadStartupData({ userId, report: () => undefined })).toMatchObject({ success: true })
  const [location] = await read('pos_locations')
  await renderScreen(<CompleteProfile />)
  await fillIn()
  await press(FINISH)
  await opened()
  // Keeping the id proves that the existing row was filled in; a second row would also fail the
  // one-element match below.
  const answers = {
    id: location!.id,
    name: 'Mama Oliech',
    business_name: 'Mama Oliech',
    phone: '254712345678',
    address_line_1: '12 Moi Avenue',
    city: 'Nairobi',
    postal_code: '00100',
    country: 'KE',
  }
  expect(await read('pos_locations')).toMatchObject([answers])
  expect(useLocationStore.getState()).toMatchObject({ currentLocation: answers, locations: [answers] })
  expect(await read('team_members')).toMatchObject([{ preferred_name: 'Wanjiru Kamau' }])
  // From here the PIN can only be checked against what the device holds.
  goOffline()
  expect(await clockInWithPin('7319')).not.toHaveProperty('error')
})

test('after each step that fails it is still a new business, on its last slide', async () => {
  const userId = await signUp()
  const { router } = await renderScreen(<CompleteProfile />)
  await fillIn()

  // Three presses fail, each one step further on: the location, the owner's team member, then the
  // loading of the data. A failure is used up by one request, so the next press gets past it.
  await failNext(userId, 'POST', 'pos_locations')
  await press(FINISH)
  expect((await answerAlert()).title).toBe('Error')

  await failNext(userId, 'POST', 'rpc/ensure_owner_team_member')
  await press(FINISH)
  expect((await answerAlert()).message).toMatch(/^Failed to create your owner team profile/)
  // The profile must not reach the store while the set-up is incomplete.
  expect(useAppStore.getState().userProfile).toBeNull()

  await failNext(userId, 'GET', 'pos_items')
  await press(FINISH)
  expect((await answerAlert()).title).toBe('Setup Failed')
  // The loading screen had replaced the slides; its failure has to lead back to the fifth one, not
  // to the first.
  await screen.findByText('5/5')
  screen.getByRole('header', { name: 'Owner Passcode' })
  expect(useAppStore.getState()).toMatchObject({ isOnboardingLoading: false, hasCompletedOnboarding: false })
  expect(router.replace).not.toHaveBeenCalled()

  // Nothing is typed again: the answers have outlived all three failures.
  await press(FINISH)
  await opened()
  // Repeated attempts must reuse the location made earlier instead of adding another.
  expect(await read('pos_locations')).toHaveLength(1)
  expect(await read('team_members')).toMatchObject([{ pin_code: '7319' }])
})

test('a set-up that was cut off after the profile asks for the PIN again', async () => {
  const userId = await signUp()
  await renderScreen(<CompleteProfile />)
  await fillIn()
  // Fails after the profile has been written but before the PIN is stored.
  await failNext(userId, 'POST', 'rpc/ensure_owner_team_member')
  await press(FINISH)
  await answerAlert()
  // Unmounting loses the form and clearing loses the cached queries, much as a restart of the app
  // would.
  screen.unmount()
  queryClient.clear()

  await renderScreen(<CompleteProfile />)
  // The first four slides pass untouched because their answers come from the stored profile. The
  // fifth must still appear, as the account has no PIN yet.
  for (const step of [1, 2, 3, 4]) {
    await screen.findByText(`${step}/5`)
    await press('Continue')
  }
  // A PIN other than the first shows that the new entry is the one stored.
  await fill('Owner passcode', '2580')
  await fill('Confirm owner passcode', '2580')
  await press(FINISH)
  await opened()
  expect(await read('team_members')).toMatchObject([{ pin_code: '2580' }])
  expect(useAppStore.getState().isFoundingBusiness).toBe(false)
})

test('a profile that cannot be read is not taken for none', async () => {
  const userId = await signUp()
  // With a username the account counts as an existing business, which is what the count at the end
  // relies on.
  await supabase.from('profiles').update({ username: 'Olive Okoro' }).eq('id', userId).throwOnError()
  const allowReads = refuseReads('profiles')
  await renderScreen(<CompleteProfile />)
  await screen.findByText('Could not load your profile')
  allowReads()
  await press('Try Again')
  // Four slides mean that the stored profile was found. Treating the failed read as no profile
  // would have shown 1/5 and asked for a new PIN.
  await screen.findByText('1/4')
})

test('an existing business mends its profile on four slides and keeps its PIN', async () => {
  const { userId } = await signInToShop({
    country_id: 'KE',
    location_type: 'Physical location',
    address_line_1: 'Old Road',
  })
  // Whole rows are kept for the comparison at the end, so a change to any column would be noticed.
  const members = await read('team_members')
  await renderScreen(<CompleteProfile />)
  await press('Continue')
  screen.getByText('Kenya')
  await fill('Full Name', '')
  await press('Continue')
  screen.getByText('Full name is required')
  screen.getByText('Mobile number should contain only numbers')
  await fill('Full Name', 'Olive Okoro')
  // The message goes as soon as the field is mended, without another press on Continue.
  expect(screen.queryAllByText('Full name is required').length).toBe(0)

  await press('Go back')
  await press('Continue')
  await fill('Mobile Number', '0754210336')
  // Written behind the open form, which still holds the old name. It must survive, since that
  // field was not touched here.
  const theirs = { business_name: 'Olive Bar' }
  await supabase.from('profiles').update(theirs).eq('id', userId).throwOnError()
  await press('Continue')
  await press('Continue')
  await press(FINISH)
  // The shop was set up with a street but no city, and a physical location needs both.
  screen.getByText('City is required')
  // A mobile location needs no address, so the same button now passes and the stored 'Old Road' is
  // cleared to null.
  await press(/^Mobile location/, 'radio')
  await press(FINISH)
  await opened()
  expect(await read('profiles')).toMatchObject([
    { ...theirs, country_id: 'KE', address_line_1: null, city: null, mobile_number: '0754210336' },
  ])
  expect(await read('team_members')).toEqual(members)
})
