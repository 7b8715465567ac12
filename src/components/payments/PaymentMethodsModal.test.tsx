import { act, fireEvent, screen } from '@testing-library/react-native'
import { router, useLocalSearchParams } from 'expo-router'
import { renderRouter } from 'expo-router/testing-library'
import type { ComponentProps, ReactNode } from 'react'
import { Text } from 'react-native'

import { findHandOver } from '@/services/app/checkout/kept-hand-over'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { NetworkProvider } from '@/services/platform/network-handler'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { CartLine } from '@/types/cart'
import type { PosRuntimeDecision, PosRuntimeMode } from '@/types/pos-policy'

import { inStore } from '../../../test/in-store'
import { PaymentMethodsModal } from './PaymentMethodsModal'

const lines = [{ id: 'line', name: 'Tea', quantity: 2, totalPrice: 100 }] as CartLine[]
const sale = { amount: 100, cartItems: lines, source: 'library', customerId: 'asha', discount: 5 }
const InStore = inStore.wrapper

/** The sale screen with the picker over it, and the screen that a payment leads to. */
function charge(props: Partial<ComponentProps<typeof PaymentMethodsModal>> = {}, initialUrl = '/') {
  const routes = {
    '(auth)/(tabs)/index': () => <PaymentMethodsModal {...sale} {...props} />,
    '(auth)/(modals)/payment-success': function PaymentSuccess() {
      return <Text>{JSON.stringify(findHandOver(useLocalSearchParams<{ id: string }>().id)?.params)}</Text>
    },
  }
  const wrapper = ({ children }: { children: ReactNode }) => (
    <InStore>
      <NetworkProvider>{children}</NetworkProvider>
    </InStore>
  )
  renderRouter(routes, { initialUrl, wrapper })
}

const row = (name: string | RegExp) => screen.getByRole('button', { name })
const handedOver = () => JSON.parse(screen.getByText(/paymentType/).props.children)
const setMode = (mode: PosRuntimeMode) =>
  usePosRuntimePolicyStore.setState({ decision: { mode } as PosRuntimeDecision, terminalLocked: false })

beforeEach(() => {
  for (const level of ['log', 'warn'] as const) jest.spyOn(console, level).mockImplementation()
  useSplitPaymentStore.getState().reset()
  reportNetworkState({ isConnected: true, isInternetReachable: true })
  setMode('online-verified')
})

test('one tap pays cash, and a second one does not pay again', () => {
  charge()
  expect(screen.getByText('$100.00')).toBeVisible()
  const replace = jest.spyOn(router, 'replace')
  const cash = row('Cash')
  act(() => {
    fireEvent.press(cash)
    fireEvent.press(cash)
  })
  expect(replace).toHaveBeenCalledTimes(1)
  expect(handedOver()).toMatchObject({
    amount: '100',
    paymentType: 'Cash Payment',
    pending: '1',
    cartItems: JSON.stringify(lines),
    customerId: 'asha',
    discount: '5',
  })
})

test('what is not charged is named', () => {
  charge()
  fireEvent.press(row('Complimentary'))
  expect(handedOver()).toMatchObject({ paymentType: 'Complimentary', paymentMethod: 'Complimentary' })
})

test('with a split, its part is due', () => {
  useSplitPaymentStore.getState().startEqual(100, 3, { cartItems: lines })
  charge()
  expect(screen.getByText('$33.33')).toBeVisible()
  expect(screen.getByText('Payment 1 of multiple')).toBeVisible()
  const { commitCurrentPart } = useSplitPaymentStore.getState()
  const cash = { paymentType: 'Cash Payment', paymentMethod: 'Cash' }
  act(() => [cash, cash].forEach(commitCurrentPart))
  expect(screen.getByText('Final part')).toBeVisible()
  fireEvent.press(row('Cash'))
  expect(handedOver()).toMatchObject({ amount: '33.34', pending: 'split' })
})

test.each<{ mode: PosRuntimeMode; takesCash: boolean; text: RegExp }>([
  { mode: 'offline-full', takesCash: true, text: /^You are offline/ },
  { mode: 'offline-restricted', takesCash: true, text: /^Restricted offline mode/ },
  { mode: 'offline-blocked', takesCash: false, text: /^You are offline/ },
])('offline, with the decision "$mode"', ({ mode, takesCash, text }) => {
  setMode(mode)
  charge()
  act(() => reportNetworkState({ isConnected: true, isInternetReachable: false }))
  expect(screen.getByText(text)).toBeVisible()
  fireEvent.press(row('Cash'))
  expect(screen.queryByText(/paymentType/) !== null).toBe(takesCash)
})

test("a sale without a customer takes none from the screen's address", () => {
  charge({ customerId: undefined }, '/?customerId=mallory')
  fireEvent.press(row('Cash'))
  expect(handedOver()).not.toHaveProperty('customerId')
})
