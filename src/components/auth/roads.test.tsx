/*
 * Walks the signed-out roads of the app from end to end: sign-up, mailed codes and links, password
 * recovery and sign-in. The real route modules run in an in-memory router within the real
 * providers, while the register and the wizard are stubs that print the user's address. A test
 * starts the app at a location, acts through fields and buttons, and takes codes or links from the
 * mailbox. The auth store, the local database and the stored session outlive a test, so the
 * clean-up has to sign out of all three.
 */
import { randomUUID } from 'node:crypto'

import { act, cleanup, render, screen, waitFor } from '@testing-library/react-native'
import { ExpoRoot, router, Stack } from 'expo-router'
import { inMemoryContext } from 'expo-router/internal/testing'
import { useEffect } from 'react'
import { Text } from 'react-native'

import { answerInstead, aRefusal } from '@test/answer-instead'
import { anonymous, signUpOwner } from '@test/backend'
import { followMailedLink, listMails } from '@test/mailbox'
import { answerAlert, toasts } from '@test/notices'
import { fill, PHONE, press, resize } from '@test/render-screen'
import { foundShop } from '@test/shop'

import { AppInitializer } from '@/components/startup/AppInitializer'
import { AppProviders } from '@/components/startup/AppProviders'
import { MainLayout } from '@/components/startup/MainLayout'
import { useStartupTransition } from '@/hooks/shell/useStartupTransition'
import { useAuth } from '@/hooks/useAuth'
import { executeSelectQuery } from '@/services/platform/database/engine'
import { openDeepLink } from '@/services/platform/device/deep-links.node'
import { clearAuthDataFromSQLite } from '@/services/platform/offline-auth'
import { forgetStoredSession } from '@/services/platform/stored-session'
import { supabase } from '@/services/platform/supabase'
import { useAuthStore } from '@/store/useAuthStore'

// The signed-out routes within the real start-up and root navigator; the register and the wizard only say their names.

function Register() {
  const { markPosReady } = useStartupTransition()
  // Marked in an effect, so once the stub has mounted and not while it renders.
  useEffect(() => markPosReady(), [markPosReady])
  return <Text>Register of {useAuth().user?.email}</Text>
}

/**
 * Each name is both the key of the route and the path of its module under app, so it has to match
 * the file there.
 */
const REAL_ROUTES = [
  'index',
  'callback/_layout',
  'callback/verify',
  'callback/new-password',
  '(no-auth)/_layout',
  '(no-auth)/onboarding',
  '(no-auth)/sign-in',
  '(no-auth)/sign-in-password',
  '(no-auth)/forgot-password',
  '(no-auth)/otp',
  '(no-auth)/reset-password',
  '(no-auth)/sign-up',
  '(no-auth)/sign-up-with-email',
]

const routes = inMemoryContext({
  ...Object.fromEntries(REAL_ROUTES.map((name) => [name, jest.requireActual(`../../app/${name}`)])),
  _layout: () => (
    <AppProviders>
      <AppInitializer>
        <MainLayout />
      </AppInitializer>
    </AppProviders>
  ),
  '(auth)/_layout': () => <Stack />,
  '(auth)/(tabs)/_layout': () => <Stack />,
  '(auth)/(tabs)/index': Register,
  '(auth)/complete-profile': function Wizard() {
    const { isNewUser, user } = useAuth()
    return <Text>{isNewUser ? `Wizard of ${user?.email}` : 'Wizard of nobody new'}</Text>
  },
})

/**
 * Sets the window size before the first render. A test that wants to begin signed in has to make
 * the session before it calls this.
 */
function start(location: string) {
  resize(PHONE)
  render(<ExpoRoot context={routes} location={location} />)
}

/** A link reaches the app both as a route and as an address. */
const openLink = (address: string) =>
  act(async () => {
    router.push(address.replace('zolva:/', '') as never)
    openDeepLink(address)
  })

const see = (text: string | RegExp) => screen.findByText(text)
/**
 * Tries the password on the backend itself, so that a screen that merely reports success does not
 * pass.
 */
const isAccepted = async (email: string, password: string) =>
  !(await anonymous().auth.signInWithPassword({ email, password })).error

async function enterMailedCode(email: string) {
  await see('Account Verification')
  // The whole code goes into the first cell, as a paste would. Index 0 has to be the newest mail,
  // since after a resend the older code is listed too.
  await fill('Digit 1', (await listMails(email))[0]!.code)
  await press('Validate')
}

async function signUp(email: string, password = 'correct horse') {
  await fill('Email', email)
  await fill('Password', password)
  // Address and password are filled in by now, so the missing agreement is what holds the button
  // back.
  expect(screen.getByRole('button', { name: 'Create account' })).toBeDisabled()
  await press(/I agree/, 'checkbox')
  await press('Create account')
}

/** An address whose sign-up code was never entered. */
async function abandonSignUp() {
  const email = `${randomUUID()}@example.com`
  // Sent by the test itself, so no screen of the app remembers this attempt or its password.
  await anonymous().auth.signUp({ email, password: 'first horse' })
  return email
}

async function startSignedIn() {
  const shop = await foundShop()
  // Gives the local database a row to receive, which the test about wiping the register looks for.
  await shop.add('pos_categories', { name: 'Drinks', location_id: shop.locationId })
  // Signed in before the start, so that the start-up finds the session and opens the register.
  await supabase.auth.signInWithPassword(shop)
  start('/')
  await see(`Register of ${shop.email}`)
  return shop
}

beforeAll(() => {
  // Plain assignments, which restoreAllMocks does not undo: the console stays silent for all the
  // tests here, also while you debug one.
  console.log = console.warn = console.error = () => undefined
})
afterEach(async () => {
  // A test that fails while the clock is mocked would otherwise leave Date.now standing still for
  // the next one.
  jest.restoreAllMocks()
  // Unmounted before the session is taken away, so that no screen is left to react to the
  // sign-out.
  cleanup()
  // First: a sync that is still under way would bring the session back from this copy.
  await clearAuthDataFromSQLite()
  await forgetStoredSession()
  useAuthStore.getState().setUser(null)
})

test('a new owner signs up, mistypes the code, and reaches the wizard with the right one', async () => {
  const email = `${randomUUID()}@example.com`
  start('/sign-up')
  await press('Continue with Email')
  // Typed in capitals with spaces around it, while the mailbox and the wizard are asked for the
  // plain lower-case address: the form has to tidy it.
  await signUp(` ${email.toUpperCase()} `)

  // Five characters leave the sixth cell empty, and the button disabled. The "x" then completes
  // the code, so the refusal that follows is the service's and not the form's.
  await fill('Digit 1', '00000')
  expect(screen.getByRole('button', { name: 'Validate' })).toBeDisabled()
  await fill('Digit 6', 'x')
  await press('Validate')
  await see('Token has expired or is invalid')
  await press('Try Again')
  await enterMailedCode(email)
  await see(`Wizard of ${email}`)
})

// The account already has "first horse". Signing up again with the same password changes nothing,
// while "second horse" has to replace it; neither may raise the notice about an unsaved password.
test.each(['first horse', 'second horse'])(
  'a sign-up that was given up is begun again, and "%s" is the password then',
  async (password) => {
    const email = await abandonSignUp()
    start('/sign-up-with-email')
    await signUp(email, password)
    await enterMailedCode(email)
    await see(`Wizard of ${email}`)
    expect(await isAccepted(email, password)).toBe(true)
    expect(screen.queryAllByText('Password not saved').length).toBe(0)
  },
)

test('a repeated sign-up whose password cannot be saved says so, and goes on', async () => {
  const email = await abandonSignUp()
  // Only the saving of the password is refused; the sign-up and the code still reach the backend.
  // The account is confirmed by then, so the user is told and still gets to the wizard.
  answerInstead({ 'PUT /auth/v1/user': aRefusal('No room') })
  start('/sign-up-with-email')
  await signUp(email)
  await enterMailedCode(email)
  expect((await answerAlert()).title).toBe('Password not saved')
  await see(`Wizard of ${email}`)
})

/** The link has used up the mail's code, and a new one can be sent only after a while. */
const waitForResend = async () => {
  await see('Account Verification')
  // The clock jumps ahead by 60 seconds and stands still there. A countdown that reads the clock,
  // as useCountdown does, finds its end passed at the next one-second tick, so the test need not
  // wait for a minute.
  const later = jest.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000)
  await see('Resend One-Time Password')
  // Has to be undone before "Resend" is pressed: a new countdown would measure against a clock
  // that does not move.
  later.mockRestore()
}

test.each([
  { why: 'in another tab, at once', resends: false },
  { why: 'on another device, at "Resend"', resends: true },
])('a sign-up whose mailed link was opened $why goes on', async ({ resends }) => {
  const email = `${randomUUID()}@example.com`
  start('/sign-up-with-email')
  await signUp(email)
  await see('Account Verification')
  const address = new URL(await followMailedLink(email))
  // On another device no session reaches this app, so the screen can learn of the confirmation
  // only when the user presses "Resend". In another tab the session arrives by itself, and nothing
  // is pressed.
  if (resends) {
    await waitForResend()
    await press('Resend One-Time Password', 'link')
  } else {
    // The tokens stand in the fragment of the address; without its "#" it reads like a query.
    const tokens = new URLSearchParams(address.hash.slice(1))
    const [access_token, refresh_token] = ['access_token', 'refresh_token'].map((name) => tokens.get(name)!)
    await act(() => supabase.auth.setSession({ access_token: access_token!, refresh_token: refresh_token! }))
  }
  await see(`Wizard of ${email}`)
  // Still the mail of the sign-up alone: "Resend" has to go on without sending a second one.
  expect(await listMails(email)).toHaveLength(1)
})

test('"Resend" sends a code that works, also where the address was confirmed before', async () => {
  const email = await abandonSignUp()
  await followMailedLink(email)
  // Opened by its address, with no sign-up before it in the app, so the screen has no password to
  // go on with. That is why a second mail is expected here, although the link has already
  // confirmed the address.
  start(`/otp?type=signup&email=${email}`)
  await waitForResend()
  await press('Resend One-Time Password', 'link')
  await see('A new One-Time Password has been sent to your email.')
  expect(await listMails(email)).toHaveLength(2)
  await enterMailedCode(email)
  await see(`Wizard of ${email}`)
})

test('at a signed-in register, the code screen of its own account opens no wizard', async () => {
  const { email } = await startSignedIn()
  await act(async () => router.push({ pathname: '/(no-auth)/otp', params: { email, type: 'signup' } }))
  await see('Account Verification')
  // The session fits the address on the screen, but it was there before. It must not count as an
  // entered code.
  expect(screen.queryAllByText(/^Wizard/).length).toBe(0)
})

test('who never entered the code is mailed a new one at the sign-in, and goes on from there', async () => {
  const email = await abandonSignUp()
  start(`/sign-in-password?email=${email}`)
  await fill('Password', 'second horse')
  await press('Sign in')
  await see('Incorrect password. Please try again.')
  // The wrong password must not cause a mail, so there is still only the one from the sign-up. The
  // right one brings the count to two.
  expect(await listMails(email)).toHaveLength(1)

  await fill('Password', 'first horse')
  await press('Sign in')
  await enterMailedCode(email)
  await see(`Wizard of ${email}`)
  expect(await listMails(email)).toHaveLength(2)
})

test('who never confirmed the address and has forgotten the password gets in by a recovery code', async () => {
  const email = await abandonSignUp()
  start(`/sign-in-password?email=${email}`)
  await press('Forgot password?', 'link')
  await press('Send instructions')
  // The code of the sign-up stays unused: the recovery code has to work for an address that was
  // never confirmed.
  await enterMailedCode(email)
  await see('Set a new password')
})

// On the left is the service's refusal, on the right what the user reads. The length in the
// password message is the app's own, so 12 comes out as 6. A message that is not recognised, such
// as "No room", is appended to a general sentence.
test.each([
  ['Invalid email', 'Please enter a valid email address.'],
  ['Password should be at least 12 characters', 'Password should be at least 6 characters long.'],
  ['email rate limit exceeded', /^Too many signup attempts/],
  ['User already registered', 'Account Already Exists'],
  ['No room', 'Failed to create account: No room'],
])('a sign-up that is refused with "%s" says so', async (message, text) => {
  answerInstead({ 'POST /auth/v1/signup': aRefusal(message) })
  start('/sign-up-with-email')
  await signUp(`${randomUUID()}@example.com`)
  await see(text)
})

test('a forgotten password is reset by a code that was sent again; the register waits for it', async () => {
  const { email, password } = await foundShop()
  // The prefix makes an address without an account. It is carried from the sign-in to the reset
  // form, so the first request is refused without anything being typed there.
  start(`/sign-in-password?email=not-${email}`)
  await press('Forgot password?', 'link')
  await press('Send instructions')
  await see('No account found with this email address.')
  await fill('Email', email)
  await press('Send instructions')

  // The bracket belongs to the running countdown. Once it is gone, the exact text is found and the
  // link can be pressed.
  expect(await screen.findByRole('link', { name: /^Resend One-Time Password \(/ })).toBeDisabled()
  const later = jest.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000)
  await see('Resend One-Time Password')
  later.mockRestore()
  // Counted before the press, so that mails from setting up the shop make no difference.
  const mails = await listMails(email)
  await press('Resend One-Time Password', 'link')
  await see('A new One-Time Password has been sent to your email.')
  expect(await listMails(email)).toHaveLength(mails.length + 1)
  expect(screen.getByRole('link', { name: /^Resend One-Time Password \(/ })).toBeDisabled()
  await enterMailedCode(email)

  // This is the current password, which the service refuses as a new one; the form itself has no
  // objection once it is confirmed.
  await fill('New Password', password)
  await see('Please confirm your password.')
  await fill('Confirm New Password', password)
  await press('Set New Password')
  await see(/^Error updating password: /)
  await fill('New Password', 'second')
  // The confirmation still holds the old password, so changing the first field alone has to bring
  // up the complaint.
  await see('Passwords do not match.')
  await fill('Confirm New Password', 'second')
  await press('Set New Password')
  await see(/Every other register asks for it within the hour/)
  await see(`Register of ${email}`)
  // The old password has to stop working as well as the new one to start.
  expect([await isAccepted(email, password), await isAccepted(email, 'second')]).toEqual([false, true])
})

test('who signs up with a taken address gets a link, which sets a new password', async () => {
  const { email } = await foundShop()
  start('/sign-up-with-email')
  await signUp(email)
  await see('Account Already Exists')
  await press('Reset Password')
  await press('Send Reset Link')
  await see(`We've sent a password reset link to ${email}. Please check your email.`)

  await openLink(await followMailedLink(email))
  // "short" has five characters, one too few; "second" has six and just passes.
  await fill('Your password', 'short')
  await press('Send')
  await see('Password must be at least 6 characters')
  await fill('Your password', 'second')
  await press('Send')
  await see(/Every other register asks for it within the hour/)
  await see(`Register of ${email}`)
  expect(await isAccepted(email, 'second')).toBe(true)
})

test('at a signed-in register, no password is set and no wizard opens without a proof from the mailbox', async () => {
  const { email } = await startSignedIn()
  // This link brings an error and no session. The session of the register must not open the
  // password form in its place.
  await openLink('zolva://callback/new-password#error_description=Link+expired')
  await see('Oops! Page not found')
  await press('Go to home screen')

  await openLink('zolva://callback/verify?type=signup&code=forged')
  await see(/invalid flow state/)
  await see(`Register of ${email}`)
  // Hidden elements include screens that lie covered in the navigator, so a second register
  // stacked on the first would be counted.
  expect(screen.getAllByText(/^Register of/, { includeHiddenElements: true })).toHaveLength(1)

  // Goes to the reset screen directly, with the address of the signed-in owner but without a code
  // having been entered.
  await act(async () => router.push({ pathname: '/(no-auth)/reset-password', params: { email } }))
  expect(screen.queryAllByText('Set a new password').length).toBe(0)
})

test("another account's confirmation link wipes the register before its wizard opens", async () => {
  await startSignedIn()
  const readCategories = () => executeSelectQuery('SELECT name FROM pos_categories')
  // Waits until the category has arrived, as the empty list at the end would prove nothing
  // otherwise.
  await waitFor(async () => expect(await readCategories()).toEqual([{ name: 'Drinks' }]))
  const email = `${randomUUID()}@example.com`
  await anonymous().auth.signUp({
    email,
    password: 'correct horse',
    options: { emailRedirectTo: 'zolva://callback/verify' },
  })

  await openLink(await followMailedLink(email))
  await see(`Wizard of ${email}`)
  expect(await readCategories()).toEqual([])
})

test("another account's reset link opens its password form at a signed-in register", async () => {
  await startSignedIn()
  const { email } = await foundShop()
  await anonymous().auth.resetPasswordForEmail(email, { redirectTo: 'zolva://callback/new-password' })

  await openLink(await followMailedLink(email))
  // The session changes from the register's owner to the account of the link. The form is filled
  // in only when the store holds the new user and has finished loading.
  await waitFor(() => expect(useAuthStore.getState()).toMatchObject({ user: { email }, isLoading: false }))
  await fill('Your password', 'second')
  await press('Send')
  await see(/Every other register asks for it within the hour/)
  await see(`Register of ${email}`)
  expect(await isAccepted(email, 'second')).toBe(true)
})

test('a link without a session leads to the sign-in, where a wrong password is told once', async () => {
  const { email } = await signUpOwner()
  start('/callback/verify?type=signup')
  await fill('Email', email)
  await press('Next')
  await fill('Password', 'wrong horse')
  await press('Sign in')
  await see('Incorrect password. Please try again.')
  // The field already explains the failure, so the service's own text must not appear as a toast
  // too.
  expect(toasts()).not.toContain('Invalid login credentials')
})

test('the code screen goes back without an address, and to a fresh form when it is cancelled', async () => {
  start('/otp?type=signup')
  expect((await answerAlert()).message).toBe('Missing information. Please go back and try again.')
  await press('Create account')
  await signUp(`${randomUUID()}@example.com`)
  await press('Close')
  await press('Yes, Cancel')
  // A form kept from before would still hold the address of the cancelled sign-up.
  expect((await screen.findByLabelText('Email')).props.value).toBe('')
})
