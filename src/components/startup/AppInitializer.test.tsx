import { randomUUID } from 'node:crypto'

import { act, cleanup, render, screen, waitFor } from '@testing-library/react-native'
import { ExpoRoot, Slot } from 'expo-router'
import { inMemoryContext } from 'expo-router/internal/testing'
import { useEffect, useState } from 'react'
import { Text, TextInput } from 'react-native'

import { backend } from '@test/backend'
import { longestWaitOf } from '@test/longest-wait'
import { fill } from '@test/render-screen'
import { type Shop, signInToShop, workAs } from '@test/shop'
import { aSoda, readStock, type Soda, sodas } from '@test/soda'

import { DegradedBanner } from '@/components/navigation/DegradedBanner'
import { useStartupTransition } from '@/hooks/shell/useStartupTransition'
import { useAuth } from '@/hooks/useAuth'
import { catchUpCatalog } from '@/services/app/catalog-catch-up'
import { clearCatalogFetchCounters, getCatalogFetchCounters } from '@/services/app/catalog-snapshot-service'
import { readPaymentSuccessParams } from '@/services/app/checkout/payment-success-params'
import { recordPayment } from '@/services/app/checkout/record-payment'
import { setLocationPosPolicyEnabled } from '@/services/app/pos-policy-service'
import { clearAllCachedDataOnSignOut } from '@/services/app/session/sign-out'
import { reportAppState } from '@/services/platform/device/app-state.node'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { type AppEvents, appEvents } from '@/services/platform/events'
import { notifyPosActivity } from '@/services/platform/pos-activity'
import { queryClient } from '@/services/platform/query-client'
import { supabase } from '@/services/platform/supabase'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import { useRecoveryStore } from '@/store/useRecoveryStore'
import { useTeamStore } from '@/store/useTeamStore'

import { AppInitializer } from './AppInitializer'
import { AppProviders } from './AppProviders'

const SECOND = 1000
const MINUTE = 60 * SECOND
const HOUR = 60 * MINUTE

// The device's clock runs ahead; the backend's and the timers do not, as during sleep.
const realNow = Date.now
let ahead = 0
Date.now = () => realNow() + ahead

let shop: Shop
let soda: Soda

/** Holds what is typed as a form does: as long as it is mounted. */
function Note() {
  const [text, setText] = useState('')
  return <TextInput aria-label="Note" value={text} onChangeText={setText} />
}

function Register() {
  const { markPosReady } = useStartupTransition()
  useEffect(() => markPosReady(), [markPosReady])
  return (
    <>
      <Text>{useAuth().session ? 'Selling' : 'Sign in'}</Text>
      <Note />
      <DegradedBanner />
    </>
  )
}

const _layout = () => (
  <AppProviders>
    <AppInitializer>
      <Slot />
    </AppInitializer>
  </AppProviders>
)

/** Does something, and waits for what comes of it. */
async function untilEvent<Name extends keyof AppEvents>(name: Name, cause: () => Promise<unknown>) {
  const heard = jest.fn<void, [AppEvents[Name]]>()
  const stop = appEvents.on(name, heard)
  await cause()
  await waitFor(() => expect(heard).toHaveBeenCalled())
  stop()
  return heard.mock.calls[0]![0]
}

const setNetwork = (isOn: boolean) =>
  act(async () => reportNetworkState({ isConnected: isOn, isInternetReachable: isOn }))

async function beAway(ms: number) {
  notifyPosActivity()
  await act(async () => reportAppState(false))
  ahead += ms
  await act(async () => reportAppState(true))
}

/** Ends when the cashier may go on: the sale is saved on the device. */
function sellSoda() {
  const cash = {
    amount: '1000',
    paymentMethod: 'Cash',
    pending: '1',
    cartItems: JSON.stringify([sodas(soda, 1)]),
  }
  return new Promise((onSaved, onRefused) => {
    recordPayment({ ...readPaymentSuccessParams(cash), clientTxnId: randomUUID() }, onSaved).catch(onRefused)
  })
}

async function sellOffline() {
  await setNetwork(false)
  await sellSoda()
  expect(await shop.read('payments')).toEqual([])
}

const expectOneSaleOnBackend = () =>
  waitFor(async () => {
    const { data } = await supabase.from('payments').select('amount')
    expect([data, await readStock(soda.variation.id)]).toEqual([[{ amount: 1000 }], 9])
  })

const fail = (path: string, status: number | 'hang', times = 1000) =>
  fetch(`${backend.url}/test/faults`, {
    method: 'POST',
    body: JSON.stringify({ user: shop.userId, path, status, times }),
  })
const mend = () => fetch(`${backend.url}/test/faults?user=${shop.userId}`, { method: 'DELETE' })

const policy = usePosRuntimePolicyStore.getState

/** A cashier works under a policy that locks after 40 seconds and blocks after 72 hours offline. */
beforeEach(async () => {
  for (const level of ['log', 'warn', 'error'] as const) jest.spyOn(console, level).mockImplementation()
  shop = await signInToShop()
  const { userId, locationId } = shop
  soda = aSoda(userId)
  await shop.add('pos_items', { ...soda.item, location_id: locationId })
  await shop.add('pos_variations', { ...soda.variation, location_id: locationId })
  await setLocationPosPolicyEnabled({ userId, locationId, enabled: true })
  await workAs('cashier')
  await untilEvent('pos_pending_sync_complete', async () =>
    render(<ExpoRoot context={inMemoryContext({ _layout, index: Register })} location="/" />),
  )
  await waitFor(() => expect(policy().verification).not.toBeNull())
  await catchUpCatalog(userId, locationId)
  useTeamStore.getState().setTeamPinValidated(true)
  clearCatalogFetchCounters()
})

afterEach(async () => {
  cleanup()
  ahead = 0
  await mend()
  reportNetworkState({ isConnected: true, isInternetReachable: true })
  policy().clearPolicyContext()
  await clearAllCachedDataOnSignOut(queryClient)
})
afterAll(async () => {
  Date.now = realNow
  await supabase.realtime.disconnect()
})

/** Asked once more, a register that still owes a read would make it now. */
async function expectOneCatalogRead() {
  await catchUpCatalog(shop.userId, shop.locationId)
  expect(getCatalogFetchCounters().started).toBe(1)
}

test.each([
  { away: 39 * SECOND, lockReason: null, needsPin: false, loads: 0 },
  { away: 41 * SECOND, lockReason: 'resume', needsPin: true, loads: 0 },
  { away: 15 * MINUTE, lockReason: null, needsPin: true, loads: 1 },
])(
  'away $away ms: PIN $needsPin, $loads loads, one read of the catalog, and the register as it was',
  async ({ away, lockReason, needsPin, loads }) => {
    await fill('Note', 'half of it')
    const loaded = jest.fn()
    const stop = appEvents.on('app_resume_recovery_complete', loaded)
    await untilEvent('app_recovery_background_sync_complete', () =>
      untilEvent('pos_server_verification_complete', () => beAway(away)),
    )
    stop()
    expect(loaded).toHaveBeenCalledTimes(loads)
    expect(policy()).toMatchObject({ lockReason, decision: { mode: 'online-verified' } })
    expect(useTeamStore.getState().isClockGateLocked()).toBe(needsPin)
    expect(screen.getByText('Selling')).toBeTruthy()
    expect(screen.getByLabelText('Note').props.value).toBe('half of it')
    await expectOneCatalogRead()
  },
)

test('a reconnect sends what was sold meanwhile, with one read of the catalog', async () => {
  await sellOffline()
  ahead += 10 * MINUTE
  await untilEvent('app_recovery_background_sync_complete', () => setNetwork(true))
  await expectOneSaleOnBackend()
  await expectOneCatalogRead()
})

test('a long absence offline opens from the device, and a short one notes the time', async () => {
  await sellOffline()
  await untilEvent('app_resume_recovery_complete', () => beAway(15 * MINUTE))
  expect(policy().decision.mode).toBe('offline-full')
  const leftAt = Date.now()
  await beAway(5 * SECOND)
  await waitFor(() => expect(policy().verification?.lastObservedAt).toBeGreaterThan(leftAt))
  await setNetwork(true)
  await expectOneSaleOnBackend()
})

test.each([
  { why: 'all answers', arrange: async () => undefined },
  { why: 'the catalog cannot be read', arrange: () => fail('/rest/v1/pos_items', 503) },
])('a register blocked offline sells again when its network returns and $why', async ({ arrange }) => {
  const { verification } = policy()
  act(() =>
    policy().setPolicyContext(policy().policy, { ...verification!, verifiedLocalAt: Date.now() - 73 * HOUR }),
  )
  await setNetwork(false)
  expect(policy().decision.mode).toBe('offline-blocked')
  ahead += 10 * MINUTE
  await arrange()
  await untilEvent('app_recovery_background_sync_complete', () =>
    untilEvent('pos_server_verification_complete', () => setNetwork(true)),
  )
  await sellSoda()
  await expectOneSaleOnBackend()
})

test.each([
  { why: 'a short absence', worked: 56 * MINUTE, away: 5 * SECOND },
  { why: 'a long absence', worked: 0, away: 56 * MINUTE },
])('a refused session outlives a reconnect, ends after $why, and loses no sale', async ({ worked, away }) => {
  await sellOffline()
  await shop.client.auth.signOut({ scope: 'global' })
  await fail('/rest/v1/rpc/sync_offline_payment', 401)
  ahead += worked
  await untilEvent(worked ? 'app_reconnect_recovery_failed' : 'app_recovery_background_sync_complete', () =>
    setNetwork(true),
  )
  expect(screen.getByText('Selling')).toBeTruthy()

  await beAway(away)
  await screen.findByText('Sign in')
  ahead = 0
  await mend()
  await act(() => supabase.auth.signInWithPassword({ email: shop.email, password: shop.password }))
  await screen.findByText('Selling')
  await expectOneSaleOnBackend()
})

test('a register on old data says so, and tries again until the backend answers', async () => {
  const repeated = jest.spyOn(globalThis, 'setInterval')
  await fail('/rest/v1/rpc/get_pos_server_time', 503)
  act(() => useRecoveryStore.getState().enterDegradedMode('Recovery took too long.'))
  expect(screen.getByText('Using cached data — reconnecting in the background')).toBeTruthy()
  await screen.findByText('Recovery took too long.')

  await mend()
  const [tryAgain] = repeated.mock.calls.findLast(([, delay]) => delay === 30 * SECOND)!
  act(() => tryAgain())
  await waitFor(() => expect(screen.queryByRole('status')).toBeNull())
})

// Last: a sync run that hangs would hold up that of the next test.
test.each([{ status: 503 }, { status: 'hang' }] as const)(
  'a backend that answers $status after a long absence stops no sale, and loses none',
  async ({ status }) => {
    await fail('/rest/v1/', status)
    await untilEvent('app_resume_recovery_complete', () => beAway(15 * MINUTE))
    expect(screen.getByText('Selling')).toBeTruthy()
    useTeamStore.getState().setTeamPinValidated(true)
    expect(await longestWaitOf(sellSoda)).toBeLessThan(5 * SECOND)
    await mend()
    await setNetwork(false)
    await setNetwork(true)
    await waitFor(async () => expect(await shop.read('payments')).toHaveLength(1))
    await expectOneSaleOnBackend()
  },
)
