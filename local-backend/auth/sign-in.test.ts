/*
 * Drives the auth service through the real Supabase client and compares its answers, error codes
 * and mails with what the client should see. Codes and links are read from the backend's mail
 * endpoint, as a user would read them from an inbox. Tests use accounts with their own random or
 * helper-made addresses, and separate clients stand for separate devices. The cases cover sign-up,
 * refusals, recovery, mailed links, session refresh and sign-out, and a change of address.
 */
import { randomUUID } from 'node:crypto'

import { createClient, type AuthError } from '@supabase/supabase-js'
import WebSocket from 'ws'

import { anonymous, backend, signUpOwner } from '@test/backend'

interface Mail {
  subject: string
  code: string
  link: string
}

/**
 * A random address keeps tests from seeing each other's accounts and mails.
 */
const newEmail = () => `${randomUUID()}@example.com`
const mailsTo = async (email: string) =>
  (await (await fetch(`${backend.mailUrl}?to=${email}`)).json()) as Mail[]
/**
 * Relies on the mail endpoint listing the newest mail first.
 */
const newestMail = async (email: string) => (await mailsTo(email))[0]!
/**
 * Reduces an error to the two fields under test; null stays null.
 */
const summary = (error: AuthError | null) => error && { message: error.message, code: error.code }

/** The address to which the link of a mail leads. */
async function openLink(link: string): Promise<URL> {
  // The redirect is not followed, because its target may be an app link that fetch cannot open.
  const response = await fetch(link, { redirect: 'manual' })
  return new URL(response.headers.get('location')!)
}

test('a new account waits for its code, which works once', async () => {
  const client = anonymous()
  const email = newEmail()
  const password = 'correct horse'

  const { data: signedUp } = await client.auth.signUp({ email, password })
  expect(signedUp).toMatchObject({ session: null, user: { email } })
  // The password is right, so this shows that the missing confirmation alone stops the sign-in.
  const early = await client.auth.signInWithPassword({ email, password })
  expect(summary(early.error)).toEqual({ message: 'Email not confirmed', code: 'email_not_confirmed' })

  const { code } = await newestMail(email)
  // The wrong code must differ from the real one even if that happens to be 000000.
  const wrong = await client.auth.verifyOtp({
    email,
    token: code === '000000' ? '1' : '000000',
    type: 'email',
  })
  expect(summary(wrong.error)).toEqual({ message: 'Token has expired or is invalid', code: 'otp_expired' })
  const right = await client.auth.verifyOtp({ email, token: code, type: 'email' })
  expect(right.data.session?.user.email).toBe(email)
  // A fresh client repeats the same code, so the refusal comes from the deleted token and not from
  // the first client's state.
  const again = await anonymous().auth.verifyOtp({ email, token: code, type: 'email' })
  expect(again.error?.code).toBe('otp_expired')

  // Addresses are lowered before the lookup, so capitals lead to the same account.
  const { data } = await client.auth.signInWithPassword({ email: email.toUpperCase(), password })
  expect(data.user?.id).toBe(signedUp.user!.id)
})

// Each row holds the expected message, the expected code and the call that provokes them. The
// calls are functions, so that each runs inside its own test.
test.each<[string, string, () => Promise<{ error: AuthError | null }>]>([
  [
    'Invalid login credentials',
    'invalid_credentials',
    () => anonymous().auth.signInWithPassword({ email: newEmail(), password: 'whatever' }),
  ],
  [
    'Password should be at least 6 characters.',
    'weak_password',
    () => anonymous().auth.signUp({ email: newEmail(), password: '12345' }),
  ],
  [
    'Unable to validate email address: invalid format',
    'validation_failed',
    () => anonymous().auth.signUp({ email: 'nobody', password: 'correct horse' }),
  ],
  [
    'Signups not allowed for otp',
    'otp_disabled',
    () => anonymous().auth.signInWithOtp({ email: newEmail(), options: { shouldCreateUser: false } }),
  ],
  [
    'Invalid Refresh Token: Refresh Token Not Found',
    'refresh_token_not_found',
    () => anonymous().auth.refreshSession({ refresh_token: 'unknown' }),
  ],
  [
    'Provider (issuer "https://accounts.google.com") is not enabled',
    'provider_disabled',
    () => anonymous().auth.signInWithIdToken({ provider: 'google', token: 'x' }),
  ],
])('refuses with "%s"', async (message, code, attempt) => {
  expect(summary((await attempt()).error)).toEqual({ message, code })
})

test('nobody learns from sign-up or recovery who has an account', async () => {
  const { email, userId } = await signUpOwner()
  // Kept for comparison below: a second sign-up must not add a mail.
  const before = await mailsTo(email)

  const { data, error } = await anonymous().auth.signUp({ email, password: 'another one' })
  expect(error).toBeNull()
  expect(data.session).toBeNull()
  // The answer looks like a new account, but has no identities and an id other than the real one.
  expect(data.user).toMatchObject({ email, identities: [] })
  expect(data.user!.id).not.toBe(userId)
  expect(await mailsTo(email)).toEqual(before)

  const unknown = newEmail()
  // An address without an account gets the same success as a known one; only the empty mailbox
  // shows the difference.
  expect((await anonymous().auth.resetPasswordForEmail(unknown)).error).toBeNull()
  expect(await mailsTo(unknown)).toEqual([])
})

test('a forgotten password is replaced with a one-time code, and other devices are signed out', async () => {
  const { email, password, client: otherDevice } = await signUpOwner()
  const client = anonymous()
  const events: string[] = []
  // Listens before the code is used, since the recovery event fires during verification.
  client.auth.onAuthStateChange((event) => void events.push(event))

  await client.auth.signInWithOtp({ email, options: { shouldCreateUser: false } })
  const { code } = await newestMail(email)
  // A confirmed account's sign-in code has the "recovery" purpose, so the type "recovery" accepts
  // it, and this type makes the client report a password recovery.
  const { error } = await client.auth.verifyOtp({ email, token: code, type: 'recovery' })
  expect(error).toBeNull()
  expect(events).toContain('PASSWORD_RECOVERY')

  // Setting the current password again is refused, and the session stays usable for the next
  // attempt.
  expect((await client.auth.updateUser({ password })).error?.code).toBe('same_password')
  expect((await client.auth.updateUser({ password: 'battery staple' })).error).toBeNull()
  expect((await anonymous().auth.signInWithPassword({ email, password })).error?.code).toBe(
    'invalid_credentials',
  )
  const { data } = await anonymous().auth.signInWithPassword({ email, password: 'battery staple' })
  expect(data.session).not.toBeNull()
  // The new password ended the other device's session, and its refresh token went with it.
  expect((await otherDevice.auth.refreshSession()).error?.code).toBe('refresh_token_not_found')
  // The session that changed the password goes on.
  expect((await client.auth.refreshSession()).error).toBeNull()
})

describe('links', () => {
  test.each([
    ['zolva://callback/new-password', 'zolva://callback/new-password'],
    ['http://localhost:9876/callback/verify', 'http://localhost:9876/callback/verify'],
    ['https://elsewhere.example/steal', 'http://localhost:8080/'],
    ['http://localhost@elsewhere.example/', 'http://localhost:8080/'],
    ['zolva://elsewhere/callback', 'http://localhost:8080/'],
  ])('to %s end at %s', async (redirectTo, end) => {
    const { email } = await signUpOwner()
    await anonymous().auth.resetPasswordForEmail(email, { redirectTo })
    const { link } = await newestMail(email)
    // Whoever passes the link on can change the address in it.
    const forged = new URL(link)
    // Set again on the finished link, because the address was already filtered when the mail was
    // made. This way the check on opening is tested too.
    forged.searchParams.set('redirect_to', redirectTo)

    const target = await openLink(forged.href)
    const fragment = new URLSearchParams(target.hash.slice(1))
    // The fragment carries the tokens, which differ on each run, so it is removed before the
    // address is compared.
    target.hash = ''
    expect(target.href).toBe(end)
    expect(fragment.get('type')).toBe('recovery')
    // Shows that the tokens from the link make a working session, not just that they are present.
    const { data } = await anonymous().auth.setSession({
      access_token: fragment.get('access_token')!,
      refresh_token: fragment.get('refresh_token')!,
    })
    expect(data.user?.email).toBe(email)

    // Opening the link deleted its token, so a second visit gets an error in the fragment instead
    // of a session.
    const usedUp = new URLSearchParams((await openLink(forged.href)).hash.slice(1))
    expect(usedUp.get('error_code')).toBe('otp_expired')
  })

  test('hand a code to the app that asked, and only to it', async () => {
    const { email } = await signUpOwner()
    // Each client has its own storage, because the PKCE verifier is kept there and the two must
    // not share it.
    const connect = () => {
      const stored = new Map<string, string>()
      return createClient(backend.url, backend.anonKey, {
        auth: {
          flowType: 'pkce',
          autoRefreshToken: false,
          storage: {
            getItem: (key) => stored.get(key) ?? null,
            setItem: (key, value) => void stored.set(key, value),
            removeItem: (key) => void stored.delete(key),
          },
        },
        realtime: { transport: WebSocket as never },
      })
    }
    const asker = connect()
    const stranger = connect()
    const emailRedirectTo = 'zolva://callback/verify'
    await asker.auth.signInWithOtp({ email, options: { emailRedirectTo } })
    const { link } = await newestMail(email)
    const code = (await openLink(link)).searchParams.get('code')!
    // Gives the stranger a verifier of its own. Without one, the exchange would not test a wrong
    // verifier against the asker's code.
    await stranger.auth.signInWithOtp({ email, options: { emailRedirectTo } })

    // The order matters: the failed attempt must leave the code usable for the asker.
    expect((await stranger.auth.exchangeCodeForSession(code)).error?.code).toBe('bad_code_verifier')
    expect((await asker.auth.exchangeCodeForSession(code)).data.user?.email).toBe(email)
  })

  test('work by their hash, for pages that verify on their own', async () => {
    const { email } = await signUpOwner()
    await anonymous().auth.signInWithOtp({ email })
    // The link's "token" parameter is the stored hash, not the six digits, so no address is needed
    // with it.
    const hash = new URL((await newestMail(email)).link).searchParams.get('token')!
    const { data } = await anonymous().auth.verifyOtp({ token_hash: hash, type: 'magiclink' })
    expect(data.user?.email).toBe(email)
  })
})

describe('sessions', () => {
  test('a device that never got the answer to its refresh stays signed in', async () => {
    const { client } = await signUpOwner()
    const first = (await client.auth.getSession()).data.session!.refresh_token
    const second = (await client.auth.refreshSession({ refresh_token: first })).data.session!.refresh_token
    expect(second).not.toBe(first)
    // Repeats the first token as if the answer had been lost. The second is still unused, so it is
    // handed out again instead of a third.
    const repeated = await client.auth.refreshSession({ refresh_token: first })
    expect(repeated.data.session?.refresh_token).toBe(second)
  })

  test('a refresh token that somebody copied ends the session', async () => {
    const { client } = await signUpOwner()
    const refresh = (refresh_token: string) => client.auth.refreshSession({ refresh_token })
    const first = (await client.auth.getSession()).data.session!.refresh_token
    const second = (await refresh(first)).data.session!.refresh_token
    // Using the second token takes away the first one's right to be repeated.
    const third = (await refresh(second)).data.session!.refresh_token

    expect((await refresh(first)).error?.code).toBe('refresh_token_already_used')
    // The newest token was never used, yet it is gone, because the whole session was deleted.
    expect((await refresh(third)).error?.code).toBe('refresh_token_not_found')
  })

  test('signing out on one device leaves the others', async () => {
    const { email, password, client } = await signUpOwner()
    const other = anonymous()
    await other.auth.signInWithPassword({ email, password })
    const { access_token, refresh_token } = (await client.auth.getSession()).data.session!

    expect((await client.auth.signOut({ scope: 'local' })).error).toBeNull()
    expect((await anonymous().auth.refreshSession({ refresh_token })).error?.code).toBe(
      'refresh_token_not_found',
    )
    // This access token has not expired; it is refused because its session no longer exists.
    expect((await anonymous().auth.getUser(access_token)).error?.name).toBe('AuthSessionMissingError')
    expect((await other.auth.getUser()).data.user?.email).toBe(email)

    // Without a scope the client signs out globally. The account itself is untouched, so a new
    // sign-in works.
    await other.auth.signOut()
    expect((await anonymous().auth.signInWithPassword({ email, password })).error).toBeNull()
  })
})

test('a new address counts from its confirmation on', async () => {
  const { client, email, password } = await signUpOwner()
  const wanted = newEmail()
  const before = await mailsTo(email)
  // No change is pending yet, so the request succeeds without sending a mail.
  expect((await client.auth.resend({ type: 'email_change', email })).error).toBeNull()
  expect(await mailsTo(email)).toEqual(before)

  const { data } = await client.auth.updateUser({ email: wanted })
  // The old address stays in force, and the wanted one is only announced as new_email.
  expect(data.user).toMatchObject({ email, new_email: wanted })
  await client.auth.resend({ type: 'email_change', email })
  const mails = await mailsTo(wanted)
  // One mail comes from the change and one from the resend. Only the newest code, at index 0, is
  // valid, as it replaced the other.
  expect(mails).toHaveLength(2)

  const { error } = await client.auth.verifyOtp({
    email: wanted,
    token: mails[0]!.code,
    type: 'email_change',
  })
  expect(error).toBeNull()
  expect((await anonymous().auth.signInWithPassword({ email: wanted, password })).error).toBeNull()
  // After the change the old address no longer finds an account.
  expect((await anonymous().auth.signInWithPassword({ email, password })).error).not.toBeNull()
})
