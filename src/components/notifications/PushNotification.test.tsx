import { randomUUID } from 'node:crypto'

import { act, screen, waitFor } from '@testing-library/react-native'

import { backend, signUpOwner } from '@test/backend'
import { startStandIn } from '@test/http-stand-in'
import { answerAlert } from '@test/notices'
import { goOffline, goOnline } from '@test/owner-session'
import { press, renderScreen } from '@test/render-screen'
import { type Shop, signInToShop } from '@test/shop'

import { Button } from '@/components/ui/Button'
import { settings } from '@/constants/settings'
import { usePushNotification } from '@/hooks/shell/usePushNotification'
import { useAuth } from '@/hooks/useAuth'
import { notificationState, receiveNotification } from '@/services/platform/device/notifications.node'
import { supabase } from '@/services/platform/supabase'
import { useAuthStore } from '@/store/useAuthStore'
import { useNotificationSettingsStore } from '@/store/useNotificationSettingsStore'

import { PushNotification } from './PushNotification'

let shop: Shop
let token: string

beforeEach(async () => {
  shop = await signInToShop()
  notificationState.pushToken = token = randomUUID()
  useNotificationSettingsStore.setState(useNotificationSettingsStore.getInitialState())
})
afterEach(goOnline)

const expectTokens = (tokens: string[], client = shop.client) =>
  waitFor(async () =>
    expect((await client.from('pos_push_tokens').select('token, platform')).data).toEqual(
      tokens.map((token) => ({ token, platform: 'android' })),
    ),
  )

// The first test: a permission once granted is remembered for the rest of the run.
test('without the permission it says so, and there is neither a token nor a test push', async () => {
  const { permission } = notificationState
  notificationState.permission = { granted: false, canAskAgain: false }
  await renderScreen(<PushNotification />)
  expect((await answerAlert()).title).toBe('Failed to get push token for push notification!')
  notificationState.permission = permission

  const relay = await startStandIn()
  settings.pushRelayUrl = relay.url
  await press('Send')
  await expectTokens([])
  await relay.close()
  expect(relay.requests).toEqual([])
})

test('the test push goes to this device, without a sound once that is off', async () => {
  const relay = await startStandIn()
  settings.pushRelayUrl = relay.url
  await renderScreen(<PushNotification />)
  await expectTokens([token])
  await press('Send')
  await waitFor(() => expect(relay.requests).toHaveLength(1))
  await press('None', 'tab')
  await press('Send')
  await waitFor(() => expect(relay.requests).toHaveLength(2))
  await relay.close()

  const message = {
    to: token,
    title: 'Original Title',
    body: 'And here is the body!',
    data: { someData: 'goes here' },
  }
  expect(relay.requests[0]).toMatchObject({ method: 'POST', path: '/--/api/v2/push/send' })
  expect(relay.requests.map(({ json }) => json)).toEqual([{ ...message, sound: 'default' }, message])
})

test('offline it says so, and still changes the settings and the default channel at once', async () => {
  await renderScreen(<PushNotification />)
  await expectTokens([token])
  act(goOffline)
  await screen.findByText("You're offline. Notification delivery and remote sync are unavailable.")

  await press('Short', 'tab')
  expect(notificationState.channels.get('default')?.vibrationPattern).toEqual([0, 200])
  await press('Vibration', 'switch')
  expect(notificationState.channels.get('default')?.vibrationPattern).toEqual([])
  await press('Ticket received', 'switch')
  expect(screen.getByRole('switch', { name: 'Ticket received' })).not.toBeChecked()
  expect(screen.getByRole('switch', { name: 'Online order received' })).toBeChecked()
})

test('lists all that arrives, the newest last', async () => {
  await renderScreen(<PushNotification />)
  await screen.findByText('No notifications yet')
  act(() => {
    receiveNotification({ title: 'Hello', body: null })
    receiveNotification({ title: null, body: 'World' })
  })
  const texts = screen.getAllByText(/^(Hello|World|No Title|No Message|No notifications yet)$/)
  expect(texts.map(({ props }) => props.children)).toEqual(['Hello', 'No Message', 'No Title', 'World'])
})

describe('the token on the backend', () => {
  function Register() {
    usePushNotification()
    const { user, signOut } = useAuth()
    return user && <Button label="Sign Out" onPress={signOut} />
  }
  const signedOut = () => waitFor(() => expect(screen.queryAllByRole('button').length).toBe(0))

  beforeEach(async () => {
    await renderScreen(<Register />)
    await expectTokens([token])
  })

  test('goes at sign-out, and those of other devices stay', async () => {
    const other = randomUUID()
    await shop.client.from('pos_push_tokens').insert({ token: other, platform: 'android' }).throwOnError()
    await press('Sign Out')
    await signedOut()
    await expectTokens([other])
  })

  test('is back when the sign-out is refused', async () => {
    jest.spyOn(console, 'error').mockImplementation()
    const fault = { user: shop.userId, method: 'POST', path: '/auth/v1/logout', status: 500 }
    await fetch(`${backend.url}/test/faults`, { method: 'POST', body: JSON.stringify(fault) })
    await press('Sign Out')
    await waitFor(() => expect(useAuthStore.getState().error).not.toBeNull())
    await expectTokens([token])
  })

  test('passes to the next account after a sign-out without a network', async () => {
    jest.spyOn(console, 'warn').mockImplementation()
    act(goOffline)
    await press('Sign Out')
    await signedOut()
    await act(goOnline)

    const { email, password, client } = await signUpOwner()
    await act(() => supabase.auth.signInWithPassword({ email, password }))
    await expectTokens([token], client)
    await expectTokens([])
  })
})
