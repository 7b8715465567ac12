import { QueryClientProvider } from '@tanstack/react-query'
import { act, fireEvent, screen, waitFor } from '@testing-library/react-native'
import { router } from 'expo-router'
import { renderRouter } from 'expo-router/testing-library'
import type { ReactNode } from 'react'
import { BackHandler, Text } from 'react-native'

import PaymentSuccess from '@/app/(auth)/(modals)/payment-success'
import { POSCartContext } from '@/hooks/usePOSCart'
import { findHandOver, saveHandOver, saveOutcome } from '@/services/app/checkout/stored-hand-over'
import { createCart } from '@/services/domain/cart/cart-store'
import { updateCurrentUserId } from '@/services/platform/database/engine'
import { queryRecords } from '@/services/platform/database/records'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { printedPages } from '@/services/platform/device/print.node'
import { appEvents } from '@/services/platform/events'
import { queryClient } from '@/services/platform/query-client'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { PosRuntimeDecision } from '@/types/pos-policy'

import { anItem, aVariation } from '@test/catalog'
import { answerAlert } from '@test/notices'
import { navigateToCashPaymentSuccess } from './hand-over'

afterAll(() => queryClient.clear())

const tea = anItem({ name: 'Tea', variations: [aVariation({ price: 50, track_stock: false })] })

/** The register with two teas in its cart. */
function openRegister(initialUrl = '/') {
  const cart = createCart()
  cart.getState().addItem(tea, null, 2)
  const routes = {
    '(auth)/(tabs)/index': () => <Text>Sale screen</Text>,
    '(auth)/(modals)/payment-success': PaymentSuccess,
  }
  const wrapper = ({ children }: { children: ReactNode }) => (
    <QueryClientProvider client={queryClient}>
      <POSCartContext value={cart}>{children}</POSCartContext>
    </QueryClientProvider>
  )
  renderRouter(routes, { initialUrl, wrapper })
  return cart.getState
}

async function pay(amount = 100) {
  const cart = openRegister()
  act(() => navigateToCashPaymentSuccess({ router, amount, cartItems: cart().items }))
  await screen.findByText('Payment Successful')
  act(() => jest.advanceTimersByTime(400))
  return cart
}

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  reportNetworkState({ isConnected: false, isInternetReachable: false })
  updateCurrentUserId('asha')
  usePosRuntimePolicyStore.setState({
    decision: { mode: 'offline-full' } as PosRuntimeDecision,
    terminalLocked: false,
  })
  useSplitPaymentStore.getState().reset()
})

test('offline, a sale is paid, printed and followed by the next one', async () => {
  const cart = await pay()
  expect(screen.getByText('Cash Payment of $100.00')).toBeVisible()
  expect(screen.getByText('via Cash')).toBeVisible()
  expect(screen.queryByText(/^Change/)).toBeNull()

  fireEvent.press(screen.getByRole('button', { name: 'Print Receipt' }))
  expect(await answerAlert('Print PDF Instead')).toMatchObject({ title: 'No Printer Connected' })
  await waitFor(() => expect(printedPages).toHaveLength(1))
  expect(printedPages[0]).toMatch(/Tea.*2 x \$50\.00.*TOTAL:.*\$100\.00.*REZ\d{14}/s)

  fireEvent.press(screen.getByRole('button', { name: 'New Sale' }))
  expect(screen.getByText('Sale screen')).toBeVisible()
  expect(cart().items).toEqual([])
})

test('after a part of a split, the next part is asked for', async () => {
  useSplitPaymentStore.getState().startEqual(100, 2, {})
  const cart = await pay(50)
  expect(screen.queryByText('New Sale')).toBeNull()
  const ask = jest.fn()
  appEvents.on('OPEN_PAYMENT_METHODS_FOR_SPLIT', ask)
  fireEvent.press(screen.getByRole('button', { name: 'Continue' }))
  expect(ask).toHaveBeenCalledTimes(1)
  expect(screen.getByText('Sale screen')).toBeVisible()
  expect(cart().items).toHaveLength(1)
})

test("an earlier sale that is shown again leaves the next customer's cart alone", async () => {
  const id = saveHandOver({ amount: '30', pending: '1', paymentMethod: 'Cash' })
  saveOutcome(findHandOver(id)!, { step: 'recorded' })
  const cart = openRegister(`/payment-success?id=${id}`)
  fireEvent.press(await screen.findByRole('button', { name: 'New Sale' }))
  expect(screen.getByText('Sale screen')).toBeVisible()
  expect(cart().items).toHaveLength(1)
})

test('Back is "New Sale"', async () => {
  const listen = jest.spyOn(BackHandler, 'addEventListener')
  await pay()
  const [, onBack] = listen.mock.lastCall!
  act(() => void expect(onBack()).toBe(true))
  expect(screen.getByText('Sale screen')).toBeVisible()
})

test.each(['amount=777&pending=1&paymentMethod=Cash', 'amount=777', 'id=guessed&amount=777&pending=1'])(
  'the address payment-success?%s records and shows nothing',
  async (query) => {
    saveHandOver({ amount: '777', pending: '1', paymentMethod: 'Cash' })
    const cart = openRegister(`/payment-success?${query}`)
    expect(await screen.findByText('Sale screen')).toBeVisible()
    expect(screen.queryByText(/Payment/)).toBeNull()
    expect(await queryRecords('payments', 'amount = 777')).toEqual([])
    expect(cart().items).toHaveLength(1)
  },
)
