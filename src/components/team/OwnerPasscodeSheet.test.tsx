/*
 * Follows an owner from the PIN pad through the sheet for a new passcode and back, checking the
 * stored PIN at each stage. The account is proved once by its password and once by a mailed code,
 * with wrong proofs and unfit passcodes tried before the right ones. The shop also employs a
 * helper, whose PIN serves as a wrong proof and as a passcode already taken.
 */
import { listMails } from '@test/mailbox'
import { goOffline, goOnline } from '@test/owner-session'
import { fill, press, renderScreen } from '@test/render-screen'
import { hire, signInToShop } from '@test/shop'
import { act, screen, waitFor } from '@testing-library/react-native'

import { clockInWithPin } from '@/services/domain/team-service/clock-in'
import { supabase } from '@/services/platform/supabase'
import { useTeamStore } from '@/store/useTeamStore'

import { ClockInOutModal } from './ClockInOutModal'

// Runs after a failed test too, so that no later one starts offline.
afterEach(goOnline)

/**
 * Leaves the proof field alone, so a test can choose again on the proof already entered.
 */
const choose = async (passcode: string, repeated = passcode) => {
  await fill('New passcode', passcode)
  await fill('Confirm new passcode', repeated)
  await press('Set passcode')
}
const sessionOf = async () => (await supabase.auth.getSession()).data.session?.access_token
const dots = (count: number) => screen.findByLabelText(`${count} of 4 digits entered`)

/** The pad of a shop with one helper. */
async function openPad() {
  const shop = await signInToShop()
  const helper = await hire('cashier')
  const readPin = async () => (await shop.read('team_members', { user_id: shop.userId }))[0]!.pin_code
  const old = await readPin()
  // Has to differ from both PINs in use, or the change would prove nothing or be refused.
  const fresh = ['7301', '7302'].find((pin) => ![old, helper.pin_code].includes(pin))!
  const onClose = jest.fn()
  await renderScreen(<ClockInOutModal visible onClose={onClose} />)
  return { ...shop, helper, readPin, old, fresh, onClose }
}

test('an owner who has forgotten the passcode is back at the pad with a new one', async () => {
  const { userId, password, readPin, old, fresh, helper, onClose } = await openPad()
  const session = await sessionOf()
  await press('Forgot PIN?')

  // A helper at the pad knows their own PIN and the old passcode, and neither proves anything.
  for (const guess of [helper.pin_code, old]) {
    await fill('Account password', guess)
    await choose(fresh)
    await screen.findByText('Incorrect password. Please try again.')
  }
  await fill('Account password', password)
  // The password is right here, so the mismatch alone must keep the old PIN in place.
  await choose(fresh, old)
  await screen.findByText('Passcodes do not match')
  expect(await readPin()).toBe(old)

  await choose(fresh)
  await screen.findByText('Your new passcode is set. Enter it to go on.')
  expect(await readPin()).toBe(fresh)
  // The same access token as before: the proof must not replace the session that the device works
  // with.
  expect(await sessionOf()).toBe(session)

  // Asks the clock-in directly, past the pad, to show that the old passcode has ended.
  expect(await clockInWithPin(old)).toEqual({ error: 'Invalid PIN - Please try again' })
  // The pad comes back empty, so the four digits pressed next form a whole passcode.
  await dots(0)
  for (const digit of fresh) await press(digit)
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  expect(useTeamStore.getState().currentTeamMember?.user_id).toBe(userId)
})

test('a mailed code does as well, and holds for a second choice', async () => {
  const { email, readPin, old, fresh, helper } = await openPad()
  await press('Forgot PIN?')
  await press('Mail me a code instead')
  await fill('Code from the mail', '000000')
  await choose(fresh)
  await screen.findByText('That code is wrong or has expired.')
  expect(await readPin()).toBe(old)

  await fill('Code from the mail', (await listMails(email))[0]!.code)
  // The code is right but the passcode belongs to the helper. The next choice goes through without
  // the code being typed again.
  await choose(helper.pin_code)
  await screen.findByText(/already exists/)
  await choose(fresh)
  await screen.findByText('Your new passcode is set. Enter it to go on.')
  expect(await readPin()).toBe(fresh)
})

test('without a network it says what it needs', async () => {
  await openPad()
  // Only now, because the sign-in and the hiring before it need the network.
  await act(async () => goOffline())
  await press('Forgot PIN?')
  await screen.findByText(/needs the network/)
  await press('Close')
  // Closing the sheet without a change leads back to an empty pad.
  await dots(0)
})
