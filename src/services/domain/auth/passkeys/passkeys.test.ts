/*
 * Runs sign-in and registration against a mocked device and browser, with set answers in place of
 * the backend's passkey endpoints. The tests check which of the two ways is taken, what reaches
 * the backend and the browser, and what the caller gets back. Before each test the device works
 * and the browser returns nothing, so a case sets up only what differs from that.
 */
import '@test/register-settings'

import { type Answers, answerInstead, aRefusal } from '@test/answer-instead'
import { signUpOwner } from '@test/backend'
import { signInNewOwner } from '@test/owner-session'

import { settings } from '@/constants/settings'
import { attachBrowser } from '@/services/platform/device/auth-browser.node'
import { attachCredentialManager } from '@/services/platform/device/passkeys.node'
import { findStoredSession } from '@/services/platform/stored-session'

import { registerPasskey, signInWithPasskey } from '.'

const RETURN = 'zolva://callback/verify'
const CHALLENGE = { challenge_id: 'c1', options: { challenge: 'abc' } }
const ORIGIN = 'android:apk-key-hash:x_-y'
/**
 * The JSON is 38 bytes long, which makes 51 characters of base64url without padding. The code that
 * logs the origin therefore has to add one "=" before it decodes.
 */
const credential = {
  id: 'k1',
  response: { clientDataJSON: Buffer.from(JSON.stringify({ origin: ORIGIN })).toString('base64url') },
}

const device = { isSupported: jest.fn(), create: jest.fn(), get: jest.fn() }
const browser = jest.fn()

/**
 * Answers given by a test replace the defaults for the same address. There is no default for the
 * verification of a sign-in, so a test that gets that far brings its own.
 */
const serve = (answers: Answers = {}) =>
  answerInstead({
    'POST /auth/v1/passkeys/registration/options': CHALLENGE,
    'POST /auth/v1/passkeys/authentication/options': CHALLENGE,
    'POST /auth/v1/passkeys/registration/verify': { id: 'k1' },
    ...answers,
  })

beforeAll(signInNewOwner)
beforeEach(() => {
  // Set again before each test, because one case below empties it.
  settings.businessWebUrl = 'https://shop.example'
  device.isSupported.mockReset().mockReturnValue(true)
  device.create.mockReset().mockResolvedValue(credential)
  device.get.mockReset().mockResolvedValue(credential)
  // Attached again, because some tests take the device away.
  attachCredentialManager(device)
  // Null stands for a browser that closes without a return address, so a flow through the page
  // does not complete unless a test supplies one.
  attachBrowser(browser.mockReset().mockResolvedValue(null))
  jest.spyOn(console, 'warn').mockImplementation()
})
afterEach(() => jest.restoreAllMocks())

test('the device makes a passkey for the challenge of the backend', async () => {
  const asked = serve()
  expect(await registerPasskey()).toEqual({ completed: true, openedBrowser: false, usedNative: true })
  expect(device.create).toHaveBeenCalledWith(CHALLENGE.options)
  // The last request is the verification, which must carry the id of the challenge together with
  // the credential.
  expect(asked.at(-1)?.body).toEqual({ challenge_id: 'c1', credential })
  expect(console.warn).toHaveBeenCalledWith('[Passkey] Native Android registration origin:', ORIGIN)
})

test('a passkey of the device signs in', async () => {
  const { client, userId } = await signUpOwner()
  // The verification answers with the session of the owner just signed up, so the stored session
  // shows whether the client took it over.
  serve({ 'POST /auth/v1/passkeys/authentication/verify': (await client.auth.getSession()).data.session! })
  expect(await signInWithPasskey()).toMatchObject({ completed: true })
  expect((await findStoredSession())?.user.id).toBe(userId)
})

test.each([
  { why: 'the device holds none', cause: () => device.get.mockRejectedValue(new Error('NoCredentials')) },
  { why: 'the device is too old', cause: () => device.isSupported.mockReturnValue(false) },
  {
    why: 'the domain is not linked',
    cause: () => device.get.mockRejectedValue(new Error('DomError: SecurityError')),
  },
  { why: 'the backend refuses it', cause: () => undefined },
  { why: 'there is no device', cause: () => attachCredentialManager(null) },
])('the web page takes over when $why', async ({ cause }) => {
  // This refusal matters only in the case where the device does hand over a credential; the others
  // never get as far as the verification.
  serve({ 'POST /auth/v1/passkeys/authentication/verify': aRefusal('Credential verification failed') })
  cause()
  // The blanks around the email are on purpose: the page must get it trimmed.
  expect(await signInWithPasskey({ email: ' asha@example.com ' })).toEqual({
    completed: false,
    openedBrowser: true,
  })
  const page = new URL(browser.mock.calls[0][0])
  expect(page.origin + page.pathname).toBe('https://shop.example/passkey/sign-in')
  expect(Object.fromEntries(page.searchParams)).toEqual({
    redirect_to: RETURN,
    return_to: RETURN,
    app_redirect_to: RETURN,
    source: 'zolva-pos',
    platform: 'android',
    email: 'asha@example.com',
  })
})

test.each([
  {
    text: 'UserCancelled: unsupported',
    // The text also matches a reason for the fallback, which proves that a cancellation is looked
    // at first.
    cause: () => device.get.mockRejectedValue(new Error('UserCancelled: unsupported')),
  },
  { text: 'did not return a passkey credential', cause: () => device.get.mockResolvedValue(null) },
  {
    text: 'did not return passkey authentication options',
    cause: () => serve({ 'POST /auth/v1/passkeys/authentication/options': {} }),
  },
  {
    text: 'not supported on this Android device',
    cause() {
      // Both ways have to be closed. The expected text comes from opening the bridge, and with a
      // web site set that same error would lead to the page.
      settings.businessWebUrl = ''
      device.isSupported.mockReturnValue(false)
    },
  },
])('"$text" reaches the caller, and no page opens', async ({ text, cause }) => {
  serve()
  // Runs after `serve`, since one of the causes sets answers of its own.
  cause()
  await expect(signInWithPasskey()).rejects.toThrow(text)
  expect(browser).not.toHaveBeenCalled()
})

test.each([
  { back: '?code=1', completed: true },
  { back: '?error=access_denied', completed: false },
  { back: '#error_description=Refused', completed: false },
])('a page that returns $back has registered a passkey: $completed', async ({ back, completed }) => {
  // With no device attached, registration goes straight to the page.
  attachCredentialManager(null)
  browser.mockResolvedValue(RETURN + back)
  const onCallbackUrl = jest.fn()
  expect(await registerPasskey({ onCallbackUrl })).toEqual({ completed, openedBrowser: true })
  expect(browser).toHaveBeenCalledWith(expect.stringContaining('/passkey/register?'), RETURN)
  // Holds for the refused rows too, because the address is handed on before the outcome is read
  // from it.
  expect(onCallbackUrl).toHaveBeenCalledWith(RETURN + back)
})
