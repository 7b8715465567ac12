/*
 * Plays cash sales through the success screen while offline, with a cart store of its own and a
 * router that knows just two routes. Each test calls pay, which fills the cart, hands the payment
 * over and waits for the success text. The test then presses the buttons and looks at what came of
 * it on the page, the route and the cart. The stores live outside the tests, so they are set anew
 * before each one.
 */
import { act, fireEvent, screen, waitFor } from '@testing-library/react-native'
import { router, useLocalSearchParams } from 'expo-router'
import { renderRouter } from 'expo-router/testing-library'
import type { ReactNode } from 'react'
import { Text } from 'react-native'

import { POSCartContext } from '@/hooks/usePOSCart'
import { createCart } from '@/services/domain/cart/cart-store'
import { updateCurrentUserId } from '@/services/platform/database/engine'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { printedPages } from '@/services/platform/device/print.node'
import { appEvents } from '@/services/platform/events'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { PosRuntimeDecision } from '@/types/pos-policy'

import { anItem, aVariation } from '../../../../test/catalog'
import { inStore } from '../../../../test/in-store'
import { navigateToCashPaymentSuccess } from '../hand-over'
import type { PaymentSuccessParams } from '@/services/app/checkout/payment-success-params'
import { PaymentSuccessScreen } from './PaymentSuccessScreen'

const InStore = inStore.wrapper
const tea = anItem({ name: 'Tea', variations: [aVariation({ price: 50, track_stock: false })] })

/** A cart with two teas that is paid in cash. */
async function pay(amount = 100) {
  const cart = createCart()
  cart.getState().addItem(tea, null, 2)
  renderRouter(
    {
      '(auth)/(tabs)/index': () => <Text>Sale screen</Text>,
      '(auth)/(modals)/payment-success': function PaymentSuccess() {
        return <PaymentSuccessScreen params={useLocalSearchParams() as PaymentSuccessParams} />
      },
    },
    {
      wrapper: ({ children }: { children: ReactNode }) => (
        <InStore>
          <POSCartContext value={cart}>{children}</POSCartContext>
        </InStore>
      ),
    },
  )
  const { items: cartItems } = cart.getState()
  act(() => navigateToCashPaymentSuccess({ router, amount, cartItems }))
  await screen.findByText('Payment Successful')
  // The getter is handed back and not a snapshot, so cart() in a test reads the lines as they are
  // after the buttons were pressed.
  return cart.getState
}

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  reportNetworkState({ isConnected: false, isInternetReachable: false })
  updateCurrentUserId('asha')
  usePosRuntimePolicyStore.setState({
    decision: { mode: 'offline-full' } as PosRuntimeDecision,
    terminalLocked: false,
  })
  // A split that one test has begun would otherwise still be active in the next.
  useSplitPaymentStore.getState().reset()
})

test('offline, a sale is paid, printed and followed by the next one', async () => {
  const cart = await pay()
  expect(screen.getByText('Cash Payment of $100.00')).toBeVisible()
  expect(screen.getByText('via Cash')).toBeVisible()
  expect(screen.queryByText(/^Change/)).toBeNull()

  fireEvent.press(screen.getByRole('button', { name: 'Print Receipt' }))
  await waitFor(() => expect(printedPages).toHaveLength(1))
  // Two teas at 50 make the total of 100. The s flag lets the dots run across line breaks, so the
  // order of the parts is checked and not the layout between them.
  expect(printedPages[0]).toMatch(/Tea.*2 x \$50\.00.*TOTAL:.*\$100\.00.*REZ\d{14}/s)

  fireEvent.press(screen.getByRole('button', { name: 'New Sale' }))
  expect(screen.getByText('Sale screen')).toBeVisible()
  expect(cart().items).toEqual([])
})

test('after a part of a split, the next part is asked for', async () => {
  // 100 in two equal parts is 50 each: pay(50) below settles the first and leaves one to ask for.
  useSplitPaymentStore.getState().startEqual(100, 2, {})
  const cart = await pay(50)
  expect(screen.queryByText('New Sale')).toBeNull()
  const ask = jest.fn()
  appEvents.on('OPEN_PAYMENT_METHODS_FOR_SPLIT', ask)
  fireEvent.press(screen.getByRole('button', { name: 'Continue' }))
  // The screen emits the event from a timer of 250 ms, so the press alone must not ask yet.
  expect(ask).not.toHaveBeenCalled()
  act(() => jest.advanceTimersByTime(250))
  expect(ask).toHaveBeenCalledTimes(1)
  expect(screen.getByText('Sale screen')).toBeVisible()
  // The two teas are one line, and it stays in the cart until the last part is paid.
  expect(cart().items).toHaveLength(1)
})
