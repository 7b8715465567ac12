import { failNext, goOffline, goOnline, openShop, signInNewOwner } from '@test/owner-session'

import type { User } from '@supabase/supabase-js'
import { act, renderHook, waitFor } from '@testing-library/react-native'
import { createElement, type ReactNode } from 'react'

import { AuthContext, type AuthContextValue } from '@/hooks/useAuth'
import { usePOSCart } from '@/hooks/usePOSCart'
import { followSetup } from '@/services/app/feeds/setup'
import { saveCheckoutCheckpoint } from '@/services/domain/cart/checkout-checkpoint'
import { createTax, getTaxes, type TaxInput } from '@/services/domain/tax-service'
import { clearAllCachedDataOnSignOut } from '@/services/app/session/sign-out'
import { safeExecuteQuery } from '@/services/platform/database/engine'
import { kvStorage, scopedStorageKey } from '@/services/platform/kv-storage'
import { queryClient } from '@/services/platform/query-client'
import { supabase } from '@/services/platform/supabase'
import { useAuthStore } from '@/store/useAuthStore'
import { useLocationStore } from '@/store/useLocationStore'
import { usePOSDataStore } from '@/store/usePOSDataStore'
import { listSplits, useSplitPaymentStore } from '@/store/useSplitPaymentStore'

import type { CartLine } from '@/types/cart'

import { anItem, aVariation } from '@test/catalog'
import { POSCartProvider } from './CartProvider'

afterAll(() => supabase.realtime.disconnect())

let user: User | null
const signIn = (id: string | null) => (user = id === null ? null : ({ id } as User))

const useWholeCart = () => usePOSCart()

const open = <Shown>(use: () => Shown) =>
  renderHook(use, {
    wrapper: ({ children }: { children: ReactNode }) =>
      createElement(
        AuthContext,
        { value: { user } as AuthContextValue },
        createElement(POSCartProvider, null, children),
      ),
  })

const tea = anItem({ variations: [aVariation({ price: 100 })] })

/** As at another register: this one has no copy of it. */
async function createTaxElsewhere(tax: TaxInput) {
  const { id } = await createTax(tax)
  await safeExecuteQuery('DELETE FROM pos_taxes WHERE id = ?', [id])
  await safeExecuteQuery('DELETE FROM pos_tax_items WHERE tax_id = ?', [id])
}

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  usePOSDataStore.setState({ isInitialDataLoaded: false })
  useLocationStore.setState({ currentLocation: null })
})

test('a sale bears the taxes of the place where it is made', async () => {
  signIn(await signInNewOwner())
  const market = openShop()
  await createTaxElsewhere({ name: 'Levy', rate: 10, applyToAll: true, collectionMethod: 'additive' })
  const harbour = openShop()
  await supabase.from('pos_items').insert({ id: tea.id, name: 'Tea' }).throwOnError()
  await createTaxElsewhere({
    name: 'Port',
    rate: 5,
    applyToAll: false,
    collectionMethod: 'additive',
    itemIds: [tea.id],
  })

  const { result } = open(useWholeCart)
  act(() => void result.current.addItem(tea))
  await waitFor(() => expect(result.current.total).toBe(105))
  act(() => void openShop(market))
  await waitFor(() => expect(result.current.total).toBe(110))
  expect(result.current.items).toHaveLength(1)
  act(() => void openShop(harbour))
  await waitFor(() => expect(result.current.total).toBe(105))
})

const levy = { name: 'Levy', rate: 10, applyToAll: true, collectionMethod: 'additive' } as const

test('a register that starts without a network gets its taxes with the network', async () => {
  signIn(await signInNewOwner())
  openShop()
  await createTaxElsewhere(levy)
  goOffline()
  const { result } = open(useWholeCart)
  act(() => void result.current.addItem(tea))
  await act(() => getTaxes())
  expect(result.current.total).toBe(100)
  await act(goOnline)
  await waitFor(() => expect(result.current.total).toBe(110))
})

test('a tax that is changed elsewhere is charged from then on', async () => {
  const userId = await signInNewOwner()
  signIn(userId)
  const locationId = openShop()
  const { id } = await createTax(levy)
  const { result } = open(useWholeCart)
  const stop = followSetup(userId, locationId)
  act(() => void result.current.addItem(tea))
  await waitFor(() => expect(result.current.total).toBe(110))
  for (const rate of [12, 15]) {
    await supabase.from('pos_taxes').update({ rate }).eq('id', id).throwOnError()
    await waitFor(() => expect(result.current.total).toBe(100 + rate))
  }
  stop()
})

test('a new register does not go on without taxes because they could not be read at first', async () => {
  const owner = await signInNewOwner()
  signIn(owner)
  openShop()
  await createTaxElsewhere(levy)
  await failNext(owner, 'GET', 'pos_taxes')
  const { result } = open(useWholeCart)
  act(() => void result.current.addItem(tea))
  await waitFor(() => expect(result.current.total).toBe(110))
})

test('the taxes that the device knows are charged while the backend says nothing', async () => {
  signIn(await signInNewOwner())
  openShop()
  await createTax(levy)
  await getTaxes()
  const silence = jest.spyOn(globalThis, 'fetch').mockReturnValue(new Promise(() => undefined))
  const { result } = open(useWholeCart)
  act(() => void result.current.addItem(tea))
  await waitFor(() => expect(result.current.total).toBe(110))
  silence.mockRestore()
})

test('the cart outlives a sign-out, but is nobody else’s', () => {
  signIn('asha')
  const { result, rerender } = open(useWholeCart)
  act(() => void result.current.addItem(tea))
  for (const [id, lines] of [
    [null, 1],
    ['asha', 1],
    [null, 1],
    ['bea', 0],
  ] as const) {
    signIn(id)
    rerender({})
    expect(result.current.items).toHaveLength(lines)
  }
})

test('after a crash the cart starts empty, and a split goes on at the part that is due', async () => {
  signIn('asha')
  const place = { userId: 'asha', locationId: openShop() }
  const key = scopedStorageKey('cart-recovery', place.userId, place.locationId)
  kvStorage.setJSON(key, { items: [tea] })
  saveCheckoutCheckpoint({
    ...place,
    checkoutSessionId: 'S',
    totalAmount: 50,
    parts: [20, 30],
    currentIndex: 1,
    results: [{ amount: 20, paymentType: 'Cash Payment', paymentMethod: 'Cash Payment' }],
    ctx: { amount: 50 },
  })

  const { result } = open(useWholeCart)
  expect(kvStorage.getJSON(key)).not.toBeNull()
  await act(async () => usePOSDataStore.setState({ isInitialDataLoaded: true }))
  expect(kvStorage.getJSON(key)).toBeNull()
  expect(result.current.items).toEqual([])

  const split = useSplitPaymentStore.getState()
  expect(split.currentAmount()).toBe(30)
  expect([split.takeRestored(), split.takeRestored()]).toEqual([true, false])
  act(() => split.reset())
})

test('whoever signs out and in again finds the deposits that wait with their tickets', async () => {
  signIn('asha')
  useAuthStore.getState().setUser(user)
  const locationId = openShop()
  const { rerender } = open(useWholeCart)
  const load = (isInitialDataLoaded: boolean) =>
    act(async () => usePOSDataStore.setState({ isInitialDataLoaded }))
  await load(true)
  const split = useSplitPaymentStore.getState()
  split.startByAmount(50, 20, { cartItems: [{ ticketId: 'cake' }] as CartLine[] })
  split.commitCurrentPart({ paymentType: 'Cash Payment', paymentMethod: 'Cash' })

  signIn(null)
  rerender({})
  await act(() => clearAllCachedDataOnSignOut(queryClient))
  expect(listSplits()).toEqual([])
  signIn('asha')
  openShop(locationId)
  rerender({})
  await load(true)
  expect(listSplits()).toMatchObject([{ totalAmount: 50, results: [{ amount: 20 }] }])
  act(() => split.reset())
})

test('what shows a part of the cart is drawn again for that part alone', () => {
  signIn('asha')
  let drawings = 0
  const { result } = open(() => {
    drawings++
    return { addItem: usePOSCart((cart) => cart.addItem), count: usePOSCart((cart) => cart.items.length) }
  })
  act(() => void result.current.addItem(tea))
  const before = drawings
  act(() => void result.current.addItem(tea))
  expect([result.current.count, drawings]).toEqual([1, before])
})
