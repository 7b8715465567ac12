import path from 'node:path'

import { act, cleanup, render, screen, waitFor } from '@testing-library/react-native'
import { ExpoRoot, router } from 'expo-router'
import { requireContext } from 'expo-router/internal/testing'

import { backend } from '@test/backend'
import { answerAlert } from '@test/notices'
import { press, resize, TABLET } from '@test/render-screen'
import { type Shop, signInToShop, workAs } from '@test/shop'

import { clearAllCachedDataOnSignOut } from '@/services/app/session/sign-out'
import { deviceEvents } from '@/services/platform/events'
import { notifyPosActivity } from '@/services/platform/pos-activity'
import { queryClient } from '@/services/platform/query-client'
import { supabase } from '@/services/platform/supabase'
import { useLocationStore } from '@/store/useLocationStore'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'

// The whole app, in a business with two locations

let shop: Shop
let harbour: string
const ended = jest.fn()
deviceEvents.on('location_switch_complete', ended)
const policy = usePosRuntimePolicyStore.getState

async function stock(name: string, price: number, location_id: string) {
  const stocked = { price, stock_quantity: 10, location_id }
  const item_id = await shop.add('pos_items', { name, ...stocked })
  await shop.add('pos_variations', { item_id, is_default: true, ...stocked })
}

const start = () => render(<ExpoRoot context={requireContext(path.resolve('src/app'))} location="/" />)

async function switchTo(name: string, { emptiesCart = false } = {}) {
  ended.mockClear()
  await press('More', 'tab')
  await press('Switch Location')
  await press(name)
  if (emptiesCart) expect((await answerAlert('Empty and switch')).title).toBe('Empty the cart?')
  await waitFor(() => expect(ended).toHaveBeenCalled())
}

async function payCash(amount: string) {
  await press(`Charge TZS ${amount}`)
  await press('Cash')
  await press('New Sale')
}

async function enterPin(pin: string) {
  await screen.findByText('Enter passcode')
  for (const digit of pin) await press(digit)
  await waitFor(() => expect(screen.queryAllByText('Enter passcode').length).toBe(0))
}

const tiles = (name: string) => screen.queryAllByRole('button', { name: new RegExp(`^${name}, `) }).length

beforeEach(async () => {
  for (const level of ['log', 'warn', 'error'] as const) jest.spyOn(console, level).mockImplementation()
  shop = await signInToShop()
  harbour = await shop.add('pos_locations', { name: 'Market Street', nickname: 'Harbour' })
  await stock('Soda', 1000, shop.locationId)
  await stock('Fish', 7000, harbour)
  resize(TABLET)
})

afterEach(async () => {
  cleanup()
  jest.restoreAllMocks()
  policy().clearPolicyContext()
  await clearAllCachedDataOnSignOut(queryClient)
})
afterAll(() => supabase.realtime.disconnect())

test('a second location sells from its own catalog, under its own policy, and the first is as it was', async () => {
  await shop.client
    .from('location_pos_policies')
    .insert({ location_id: harbour, enabled: true })
    .throwOnError()
  start()
  await press(/^Soda, /)
  await screen.findByRole('button', { name: 'Charge TZS 1,000.00' })

  await switchTo('Harbour', { emptiesCart: true })
  expect(ended.mock.calls).toEqual([[{ locationId: harbour, success: true }]])
  await screen.findByText('Harbour · Market Street')
  await press(/^Fish, /)
  expect(tiles('Soda')).toBe(0)
  await waitFor(() => expect(policy().verification?.locationId).toBe(harbour))
  expect(policy().policy.enabled).toBe(true)
  await payCash('7,000.00')

  await switchTo('Market Street')
  await press(/^Soda, /)
  expect([tiles('Fish'), policy().policy.enabled]).toEqual([0, false])
  await payCash('1,000.00')

  await waitFor(async () => expect(await shop.read('payments')).toHaveLength(2))
  for (const [location_id, amount] of [
    [harbour, 7000],
    [shop.locationId, 1000],
  ]) {
    expect(await shop.read('payments', { location_id })).toMatchObject([{ amount }])
    expect(await shop.read('pos_variations', { location_id })).toMatchObject([{ stock_quantity: 9 }])
  }
})

test('a switch whose load fails returns to the first location, with its cart, behind the PIN', async () => {
  const { pin_code } = await workAs('manager')
  start()
  await press(/^Soda, /)
  const fault = { user: shop.userId, path: '/rest/v1/pos_items', status: 403, times: 1000 }
  await fetch(`${backend.url}/test/faults`, { method: 'POST', body: JSON.stringify(fault) })

  await switchTo('Harbour', { emptiesCart: true })
  expect(ended.mock.calls).toEqual([
    [{ locationId: harbour, success: false, restoredLocationId: shop.locationId }],
  ])
  const { title, message } = await answerAlert()
  expect(title).toBe('Location not switched')
  expect(message).toMatch(
    /^Harbour · Market Street could not be loaded: .+\nThe register is at Market Street\.$/,
  )
  expect(useLocationStore.getState()).toMatchObject({
    currentLocation: { id: shop.locationId },
    isSwitchingLocation: false,
  })
  await enterPin(pin_code)
  await payCash('1,000.00')
  await waitFor(async () =>
    expect(await shop.read('payments')).toMatchObject([{ location_id: shop.locationId }]),
  )
})

test('the policy, switched on in its screen, locks the idle register after 40 seconds', async () => {
  const { pin_code } = await workAs('manager')
  start()
  await screen.findByRole('button', { name: /^Soda, / })
  act(() => router.push('/settings/pos-policy'))
  await press('Market Street POS security and offline policy', 'switch')
  await answerAlert('Enable')
  await waitFor(() => expect(policy().verification).not.toBeNull())

  jest.useFakeTimers()
  act(() => notifyPosActivity())
  act(() => jest.advanceTimersByTime(39_000))
  const wasLockedEarly = policy().terminalLocked
  act(() => jest.advanceTimersByTime(1000))
  jest.useRealTimers()
  expect([wasLockedEarly, policy().terminalLocked]).toEqual([false, true])
  await enterPin(pin_code)
  expect(policy().terminalLocked).toBe(false)
})
