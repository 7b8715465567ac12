import { startKenyanGateway } from '@test/kenyan-gateway'
import { answerAlert, toasts } from '@test/notices'
import { openShop } from '@test/owner-session'
import { fill, press, renderScreen } from '@test/render-screen'
import { aSoda, sodas, stockOnDevice } from '@test/soda'
import { act, fireEvent, screen } from '@testing-library/react-native'
import type { ComponentProps } from 'react'
import { Modal } from 'react-native'

import { publishStock } from '@/services/app/catalog-publication'
import { findHandOver } from '@/services/app/checkout/stored-hand-over'
import { safeExecuteQuery } from '@/services/platform/database/engine'
import { appEvents } from '@/services/platform/events'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { useAppStore } from '@/store/useAppStore'
import { usePaymentPreferencesStore } from '@/store/usePaymentPreferencesStore'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { CartLine } from '@/types/cart'
import type { PosRuntimeDecision, PosRuntimeMode } from '@/types/pos-policy'
import type { BusinessProfile } from '@/types/profile'

import { PaymentMethodsModal } from './PaymentMethodsModal'
import { PaymentSettingsScreen } from './PaymentSettingsScreen'

const lines = [{ id: 'line', name: 'Tea', quantity: 2, totalPrice: 100 }] as CartLine[]
const sale = { amount: 100, cartItems: lines, source: 'library', customerId: 'asha', discount: 5 }
const cash = { paymentType: 'Cash Payment', paymentMethod: 'Cash' }
const split = useSplitPaymentStore.getState()
const onClose = jest.fn()

type Props = ComponentProps<typeof PaymentMethodsModal>
const picker = (props: Props = {}) => <PaymentMethodsModal {...sale} onClose={onClose} {...props} />

async function charge(props?: Props, country_id = 'TZ') {
  const shown = await renderScreen(picker(props), { params: { customerId: 'mallory' } })
  act(() => void useAppStore.setState({ userProfile: { country_id } as BusinessProfile }))
  const handedOver = () => findHandOver(shown.router.replace.mock.calls[0]?.[0].params.id)?.params
  return { ...shown, handedOver }
}

const setMode = (mode: PosRuntimeMode) =>
  usePosRuntimePolicyStore.setState({ decision: { mode } as PosRuntimeDecision, terminalLocked: false })
const loseNetwork = () => act(() => reportNetworkState({ isConnected: true, isInternetReachable: false }))

beforeEach(() => {
  for (const level of ['log', 'warn'] as const) jest.spyOn(console, level).mockImplementation()
  onClose.mockClear()
  split.reset()
  usePaymentPreferencesStore.getState().resetToDefaults()
  reportNetworkState({ isConnected: true, isInternetReachable: true })
  setMode('online-verified')
})

test.each([
  { list: null, row: 'Cash', paid: cash },
  { list: null, row: 'Complimentary', type: 'Complimentary' },
  { list: 'Lipa Namba', row: 'Halotel, Halotel Money', type: 'Halotel' },
  { list: 'Card', row: 'CRDB, CRDB Bank', type: 'CRDB' },
  { list: 'Delivery', row: 'Piki, Piki Delivery', type: 'Piki' },
  { list: 'More', row: 'Cheque', type: 'Cheque' },
  { list: 'More', row: 'Gift Card', type: 'Other Gift Card or Certificate' },
  { list: 'More', row: 'Other', type: 'Other Payment Types' },
])('one tap on "$row" pays, and a second one does not pay again', async ({ list, row, type, paid }) => {
  const { router, handedOver } = await charge()
  if (list) await press(list)
  expect(screen.getByText('$100.00')).toBeVisible()
  const button = screen.getByRole('button', { name: row })
  act(() => [button, button].forEach((tapped) => fireEvent.press(tapped)))
  expect(router.replace).toHaveBeenCalledTimes(1)
  expect(handedOver()).toMatchObject({
    ...(paid ?? { paymentType: type, paymentMethod: type }),
    amount: '100',
    pending: '1',
    cartItems: JSON.stringify(lines),
    customerId: 'asha',
    discount: '5',
  })
})

test("the arrow goes one step back, the system's Back closes, and the next showing starts afresh", async () => {
  const { rerender } = await charge({ customerId: undefined })
  await press(/^Mobile Money/)
  await press(/^Halotel/)
  expect(screen.getByRole('header', { name: '$100.00 Halotel' })).toBeVisible()
  await press('Go back')
  await press(/^M-Pesa/)
  fireEvent(screen.UNSAFE_getByType(Modal), 'requestClose')
  expect(onClose).toHaveBeenCalledTimes(1)
  rerender(picker({ visible: false }))
  rerender(picker())
  expect(screen.getByText('Select Payment Type Below')).toBeVisible()
})

test('with a split, its part is due; once one is paid there is no new split', async () => {
  const { handedOver } = await charge()
  await press('Split amount')
  await press('Custom')
  await press('Go back')
  await press('Custom')
  await fill('How many equal payments?', '3')
  await press('Continue')
  expect(screen.getByText('$33.33')).toBeVisible()
  expect(screen.getByText('Payment 1 of 3')).toBeVisible()
  act(() => [cash, cash].forEach((part) => split.commitCurrentPart(part)))
  await press('Split amount')
  expect(toasts()).toEqual([expect.stringMatching(/paid already/)])
  expect(screen.getByText('Final part')).toBeVisible()
  await press('Cash')
  expect(handedOver()).toMatchObject({ amount: '33.34', pending: 'split' })
})

test.each([
  { typed: '30', remain: '$70.00', paid: { amount: '30', pending: 'split' } },
  { typed: '100', remain: '$0.00', paid: { amount: '100', pending: '1' } },
])(
  'opened for a part, a first payment of $typed is one of the whole sale',
  async ({ typed, remain, paid }) => {
    split.startEqual(100, 2, sale)
    const { handedOver } = await charge({ amount: 50 })
    await press('Split amount')
    await fill('Payment amount', typed)
    expect(screen.getByText(`${remain} of $100.00 will remain after this transaction.`)).toBeVisible()
    await press('Continue')
    await press('Cash')
    expect(handedOver()).toMatchObject(paid)
  },
)

test.each<{ mode: PosRuntimeMode; takesCash: boolean; text: RegExp }>([
  { mode: 'offline-full', takesCash: true, text: /^You are offline/ },
  { mode: 'offline-restricted', takesCash: true, text: /^Restricted offline mode/ },
  { mode: 'offline-blocked', takesCash: false, text: /^You are offline/ },
])('offline, with the decision "$mode"', async ({ mode, takesCash, text }) => {
  const { handedOver } = await charge()
  act(() => void setMode(mode))
  loseNetwork()
  expect(screen.getByText(text)).toBeVisible()
  await press('Cash')
  expect(handedOver() !== undefined).toBe(takesCash)
})

test('a row that the policy forbids pays nothing, and says why', async () => {
  const { router } = await charge()
  act(() => void setMode('offline-blocked'))
  await press('Card')
  expect(toasts().at(-1)).toMatch(/until the register is back online/)
  act(() => void usePosRuntimePolicyStore.setState({ terminalLocked: true }))
  await press('Cash')
  expect(toasts().at(-1)).toBe('This register is locked.')
  expect(screen.getByText('Select Payment Type Below')).toBeVisible()
  expect(router.replace).not.toHaveBeenCalled()
})

test('offline, no phone is asked, with the reason', async () => {
  await charge()
  await press(/^Mobile Money/)
  loseNetwork()
  expect(screen.getByText('You are offline. Mobile money push is unavailable.')).toBeVisible()
  await press('M-Pesa, Requires internet connection')
  expect(await answerAlert()).toMatchObject({ title: 'No Internet Connection' })
})

test('only the sheet of the sale that a phone has paid is closed', async () => {
  const onClose = jest.fn()
  const juma = { ...sodas(aSoda('asha'), 1), ticketId: 'juma' } as unknown as CartLine
  await renderScreen(<PaymentMethodsModal amount={1000} cartItems={[juma]} onClose={onClose} />)
  act(() => appEvents.emit('PAID_IN_BACKGROUND', 'ali'))
  expect(onClose).not.toHaveBeenCalled()
  act(() => appEvents.emit('PAID_IN_BACKGROUND', 'juma'))
  expect(onClose).toHaveBeenCalled()
})

test("a sale without a customer takes none from the screen's address", async () => {
  const { handedOver } = await charge({ customerId: undefined })
  await press('Cash')
  expect(handedOver()).not.toHaveProperty('customerId')
})

test('in Kenya, mobile money opens once its gateway is set up', async () => {
  await charge({}, 'KE')
  expect(screen.getByRole('button', { name: /^Mobile Money.*Coming Soon/ })).toBeDisabled()
  const gateway = await startKenyanGateway()
  await charge({ customerId: undefined }, 'KE')
  await press(/^Mobile Money/)
  expect(screen.getByRole('header', { name: '$100.00 - Airtel Kenya' })).toBeVisible()
  await press('M-Pesa Kenya', 'tab')
  expect(screen.getByRole('header', { name: '$100.00 - M-Pesa Kenya' })).toBeVisible()
  await gateway.close()
})

test('what another register sells meanwhile is refused before the customer pays, and sold once it is back', async () => {
  const soda = aSoda('asha')
  await stockOnDevice(soda)
  const { item, variation } = soda
  const whole = queryKeys.items.list({ includeInactive: false, locationId: openShop() })
  queryClient.setQueryData(whole, [{ ...item, variations: [variation] }])
  await charge({ cartItems: [sodas(soda, 2)] as unknown as CartLine[] })
  await press('Lipa Namba')

  async function leave(stock_quantity: number) {
    await safeExecuteQuery('UPDATE pos_variations SET stock_quantity = ?', [stock_quantity])
    act(() => publishStock([{ id: variation.id, item_id: item.id, stock_quantity }]))
  }
  await leave(1)
  expect(await screen.findByText('Insufficient stock for Soda. Available: 1, requested: 2.')).toBeVisible()
  expect(screen.queryByRole('button', { name: 'Halotel, Halotel Money' })).toBeNull()
  await leave(2)
  expect(await screen.findByRole('button', { name: 'Halotel, Halotel Money' })).toBeVisible()
})

test('a type that is switched off in the settings is gone in the picker', async () => {
  const { rerender } = await renderScreen(<PaymentSettingsScreen />)
  await press('Mobile Money', 'switch')
  await press('Tap To Pay', 'switch')
  expect(screen.getByText('None disabled')).toBeVisible()
  await press('Cheque', 'switch')
  expect(screen.getAllByRole('switch', { name: 'Cheque', checked: false })).toHaveLength(2)
  rerender(picker())
  await press('More')
  expect(screen.getByText('Gift Card')).toBeVisible()
  expect(screen.queryAllByText('Cheque').length).toBe(0)
})
