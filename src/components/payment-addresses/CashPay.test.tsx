import { answerAlert } from '@test/notices'
import { failNext } from '@test/owner-session'
import { startPrinter } from '@test/printer'
import { press, renderScreen } from '@test/render-screen'
import { type Shop, signInToShop } from '@test/shop'
import { readStock } from '@test/soda'
import { handedOver, ringUp, stockedLines } from '@test/soda-cart'
import { act, fireEvent, screen, waitFor } from '@testing-library/react-native'

import {
  findPaymentContext,
  savePaymentContext,
  type RoutePayment,
} from '@/services/domain/cart/saved-payment-context'
import { flushInventoryMovementsBestEffort } from '@/services/domain/payments/stock'
import { ThermalPrinterService } from '@/services/domain/printing'
import { printedPages } from '@/services/platform/device/print.node'
import { playedSounds } from '@/services/platform/device/sound.node'
import { usePrinterProfilesStore } from '@/store/usePrinterProfilesStore'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { CartLine } from '@/types/cart'

import { CashModal } from '@/components/payments/CashModal'
import { CashPay } from './CashPay'

let shop: Shop
beforeEach(async () => {
  for (const level of ['log', 'warn', 'error'] as const) jest.spyOn(console, level).mockImplementation()
  shop = await signInToShop({ business_type: 'Fast Food' })
  useSplitPaymentStore.getState().reset()
  playedSounds.length = 0
})

async function open(payment: RoutePayment) {
  const id = savePaymentContext({ amount: 2000, ...payment })
  return { ...(await renderScreen(<CashPay />, { params: { id } })), id }
}

test('lines of any source are recorded, once, with their stock and their ticket', async () => {
  const ticketId = await shop.add('saved_orders', { status: 'active', location_id: shop.locationId })
  const customerId = await shop.add('customers', { first_name: 'Asha', last_name: 'Juma' })
  const cartItems = await stockedLines(shop.userId)
  const { router, cart, id } = await open({ cartItems, customerId, source: 'tickets', discount: 50 })
  ringUp(cart, cartItems, 2000, { currentTicketId: ticketId })
  const tender = await screen.findByRole('button', { name: 'Tender' })
  act(() => [tender, tender].forEach((tapped) => fireEvent.press(tapped)))
  await screen.findByText('Recorded')

  const sales = await shop.read('payments')
  expect(sales).toMatchObject([{ amount: 2000, customer_id: customerId, discount_amount: 50 }])
  expect(handedOver(router)).toMatchObject({ paymentId: `${sales[0].id}`, change: '0', ticketId })
  expect(handedOver(router)).not.toHaveProperty('pending')
  await flushInventoryMovementsBestEffort()
  expect(await readStock(cartItems[0]!.variation_id!)).toBe(8)
  await waitFor(async () => expect(await shop.read('saved_orders')).toMatchObject([{ status: 'completed' }]))
  expect([findPaymentContext(id), playedSounds]).toEqual([null, ['success']])
})

test('a silent backend holds up nobody, and a keypad sale leaves the cart alone', async () => {
  const { router, cart } = await open({ source: 'keypad' })
  ringUp(cart, await stockedLines(shop.userId), 2000)
  await failNext(shop.userId, 'POST', 'payments', 'hang')
  await failNext(shop.userId, 'POST', 'rpc/sync_offline_payment', 'hang')
  await press('Tender')
  await waitFor(() => expect(handedOver(router)).toMatchObject({ amount: '2000' }), { timeout: 15_000 })
  expect(cart.getState().items).toHaveLength(1)
})

test.each([
  { why: 'an empty cart', quantity: 0, message: /^Cart is empty\. Cannot process payment\.$/ },
  { why: 'too little stock', quantity: 11, message: /stock/i },
  { why: 'a split with a paid part', quantity: 2, isSplit: true, message: /paid already/ },
])('refused, with the cart as it was: $why', async ({ quantity, isSplit, message }) => {
  const cartItems = quantity ? await stockedLines(shop.userId, quantity) : []
  const { cart } = await open({ cartItems })
  ringUp(cart, cartItems, 2000)
  if (isSplit) {
    const split = useSplitPaymentStore.getState()
    split.startEqual(2000, 2, { cartItems })
    split.commitCurrentPart({ paymentType: 'Cash Payment', paymentMethod: 'Cash' })
  }
  await press('Tender')
  expect((await answerAlert()).message).toMatch(message)
  await screen.findByRole('button', { name: 'Tender' })
  expect([await shop.read('payments'), cart.getState().items]).toEqual([[], cartItems])
})

test('the cash sheet hands a sale over once, and only one with something due', async () => {
  const { router, rerender } = await renderScreen(<CashModal amount={0} />)
  await press('Tender Cash')
  await screen.findByText('Nothing is due.')
  rerender(<CashModal amount={2000} />)
  const tender = screen.getByRole('button', { name: 'Tender Cash' })
  await act(async () => [tender, tender].forEach((tapped) => fireEvent.press(tapped)))
  await waitFor(() => expect(handedOver(router)).toMatchObject({ amount: '2000', pending: '1' }))
  expect(router.replace).toHaveBeenCalledTimes(1)
})

test('less cash than is due is not taken', async () => {
  await open({ amount: 2000.5, amountTendered: 2000, source: 'keypad' })
  await press('Tender')
  await screen.findByText('The cash tendered is less than the amount due.')
  expect(playedSounds).toEqual([])
})

test('when the success screen cannot be opened, receipt and ticket are printed from here', async () => {
  const [soda] = await stockedLines(shop.userId)
  const modifiers = [{ option_id: 'lime', name: 'Lime', quantity: 1 }] as CartLine['modifiers']
  const cartItems = [{ ...soda!, note: 'no ice', modifiers }]
  const { router } = await open({ cartItems, amountTendered: 5000 })
  router.replace.mockImplementationOnce(() => {
    throw new Error('No navigator')
  })
  await press('Tender')
  await press('Print Receipt')
  expect(await answerAlert('Print PDF Instead')).toMatchObject({ title: 'No Printer Connected' })
  await waitFor(() => expect(printedPages).toEqual([expect.stringContaining('Soda')]))

  const printer = await startPrinter()
  await ThermalPrinterService.savePrinterConnection(printer.record)
  const { profiles, updateProfile } = usePrinterProfilesStore.getState()
  for (const { id } of profiles) updateProfile(id, { enabled: true, assignedPrinterId: printer.record.id })
  await press('Print Receipt')
  await screen.findByText('Receipt printed successfully')
  await press('Print Ticket')
  await screen.findByText('Ticket sent to printer')
  expect(printer.jobs).toEqual([
    expect.stringMatching(/OLIVE KITCHEN - MARKET STREET.*Soda.*2,000/s),
    expect.stringMatching(/#(\d{8})\n.*Ticket \1.*2 x Soda.*Lime.*no ice/s),
  ])
  await printer.switchOff()
  await press('No receipt')
  expect(router.dismissTo).toHaveBeenLastCalledWith('/(auth)/(tabs)')
})
