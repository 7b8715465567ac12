/*
 * Tests the passkeys screen through what the user sees and presses, with server answers and the
 * device's credential manager replaced. It covers a device without passkey support, the full round
 * of registering and removing, and the refusal for a manager.
 */
import { screen } from '@testing-library/react-native'

import { answerInstead, aRefusal } from '@test/answer-instead'
import { answerAlert } from '@test/notices'
import { signInNewOwner } from '@test/owner-session'
import { press, pressTwice, renderScreen } from '@test/render-screen'
import { signInToShop, workAs } from '@test/shop'

import { attachCredentialManager } from '@/services/platform/device/passkeys.node'

import { PasskeysScreen } from './PasskeysScreen'

beforeAll(signInNewOwner)
// The attached credential manager outlives a test, so it is detached here to keep one test's
// device support out of the next.
afterEach(() => {
  jest.restoreAllMocks()
  attachCredentialManager(null)
})

function attachPasskeyMaker() {
  const create = jest.fn(async () => ({ response: { clientDataJSON: '' } }))
  attachCredentialManager({ isSupported: () => true, create })
  return create
}

test('says why no passkey can be made here, and shows a failed list as failed', async () => {
  await renderScreen(<PasskeysScreen />)
  await screen.findByText('Failed to load passkeys.')
  expect(screen.getByText(/^Passkeys need an Android device/)).toBeTruthy()
  // A list that failed to load must not pass for an empty one.
  expect(screen.queryByText('No passkeys registered yet.')).toBeNull()
})

test('a passkey is registered, listed and removed', async () => {
  const id = '3f0c7a52-6f0b-4d0e-9d55-1f1c2f0a9b11'
  let passkeys: object[] = []
  // The DELETE answer calls this variable through an arrow function, so giving it a new value
  // later changes the answer without setting up the others again.
  let removal = () => aRefusal('Not now')
  answerInstead({
    'GET /auth/v1/passkeys': () => ({ passkeys }),
    'POST /auth/v1/passkeys/registration/options': { challenge_id: 'c1', options: {} },
    'POST /auth/v1/passkeys/registration/verify': () => (passkeys = [{ id }]),
    [`DELETE /auth/v1/passkeys/${id}`]: () => removal(),
  })
  const create = attachPasskeyMaker()
  await renderScreen(<PasskeysScreen />)
  await screen.findByText('No passkeys registered yet.')

  // Two presses must lead to one registration, which the call count of create confirms below.
  await pressTwice('Register passkey')
  expect(await answerAlert()).toEqual({ title: 'Success', message: 'Passkey registered successfully.' })
  await screen.findByText('Unnamed passkey')
  expect(screen.getByText('Registered passkey')).toBeTruthy()
  expect(create).toHaveBeenCalledTimes(1)

  await press('Remove')
  await answerAlert('Delete')
  expect(await answerAlert()).toEqual({ title: 'Error', message: 'Not now' })
  // The assignment empties the list as the answer is built, so the next GET returns no passkeys.
  removal = () => Response.json((passkeys = []))
  await press('Remove')
  await answerAlert('Delete')
  await screen.findByText('No passkeys registered yet.')
})

test('a manager neither adds nor removes a way into the account', async () => {
  await signInToShop()
  await workAs('manager')
  // One listed passkey is needed for a "Remove" button to appear, and the attached maker rules out
  // missing device support as the reason for the refusal.
  answerInstead({ 'GET /auth/v1/passkeys': () => ({ passkeys: [{ id: 'only' }] }) })
  attachPasskeyMaker()
  await renderScreen(<PasskeysScreen />)
  for (const button of ['Register passkey', 'Remove']) {
    await press(button)
    expect((await answerAlert()).title).toBe('Access Restricted')
  }
})
