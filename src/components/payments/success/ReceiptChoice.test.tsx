/*
 * Checks what the receipt and ticket buttons of the success screen do, against a test printer that
 * can be made to refuse. Most tests go through pay, which opens a shop with that printer assigned,
 * saves a hand-over and renders the screen under its id. The tests then compare the printer's
 * jobs, the notices and the shop's stored rows. The printer is started before each test and
 * switched off after it, and openShop relies on it being there.
 */
import { screen, waitFor } from '@testing-library/react-native'
import { Text } from 'react-native'

import { answerAlert } from '@test/notices'
import { startPrinter, type TestPrinter } from '@test/printer'
import { press, renderScreen } from '@test/render-screen'
import { signInToShop } from '@test/shop'

import { saveHandOver } from '@/services/app/checkout/stored-hand-over'
import type { PaymentSuccessParams } from '@/services/app/checkout/payment-success-params'
import { ThermalPrinterService } from '@/services/domain/printing'
import { printedPages } from '@/services/platform/device/print.node'
import { randomUUID } from '@/services/platform/device/random'
import { usePrinterProfilesStore } from '@/store/usePrinterProfilesStore'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { CartLine } from '@/types/cart'

import { PaymentSuccessScreen } from '../PaymentSuccessScreen'

let printer: TestPrinter

/**
 * A restaurant by default, because outside a split the ticket button is there only for businesses
 * like one.
 */
async function openShop(business_type = 'Restaurant') {
  const shop = await signInToShop({ business_type })
  await ThermalPrinterService.savePrinterConnection(printer.record)
  const { profiles, updateProfile } = usePrinterProfilesStore.getState()
  // Every profile is pointed at the one test printer, so receipts and tickets arrive in the same
  // list of jobs.
  for (const { id } of profiles) updateProfile(id, { enabled: true, assignedPrinterId: printer.record.id })
  return shop
}

/**
 * The default shop is opened only if the caller passes none. A test that must prepare something
 * after signing in opens its own and hands it in as a promise.
 */
async function pay(params: PaymentSuccessParams = {}, open = openShop()) {
  const shop = await open
  const cartItems = JSON.stringify([{ id: 'tea', name: 'Tea', quantity: 2, price: 2.25, totalPrice: 4.5 }])
  // The given params come last and replace the defaults, which describe two teas at 2.25, together
  // 4.5.
  const id = saveHandOver({ amount: '4.5', paymentMethod: 'Cash', pending: '1', cartItems, ...params })
  const { router, rerender } = await renderScreen(<PaymentSuccessScreen handOverId={id} />)
  await screen.findByText('Payment Successful')
  return { shop, router, rerender }
}

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  printer = await startPrinter()
})
afterEach(() => printer.switchOff())

test('a shop prints the receipt, which leaves a print record', async () => {
  const { shop } = await pay({}, openShop('Retail'))
  expect(screen.queryAllByText('Print Ticket').length).toBe(0)
  // Recording the sale stores a receipt by itself. It has to be there before the print, as the
  // print record below must point to its id.
  await waitFor(async () => expect(await shop.read('receipts')).toHaveLength(1))
  const [automatic] = await shop.read('receipts')
  await press('Print Receipt')
  await screen.findByText('Receipt printed successfully')
  expect(printer.jobs).toEqual([expect.stringMatching(/OLIVE KITCHEN.*2x +Tea +\D+4\.50.*REZ\d{14}/s)])
  await waitFor(async () =>
    expect(await shop.read('receipts', { receipt_type: 'thermal' })).toMatchObject([
      { payment_id: automatic.payment_id, receipt_data: { original_receipt_id: automatic.id } },
    ]),
  )
})

test('a dead printer does not hold up the next sale, and the cashier is offered the PDF', async () => {
  const { shop, router } = await pay()
  // The refusal is set before the press, and New Sale is pressed without waiting for the outcome
  // of the print.
  printer.refuse()
  await press('Print Receipt')
  await press('New Sale')
  expect(router.dismissTo).toHaveBeenCalledWith('/(auth)/(tabs)')
  expect(await answerAlert('Print PDF')).toMatchObject({ title: 'Thermal print failed' })
  await waitFor(() => expect(printedPages).toHaveLength(1))
  // The PDF does not count as a thermal print: the print record is saved only after the printer
  // has taken the receipt.
  expect(await shop.read('receipts', { receipt_type: 'thermal' })).toEqual([])
})

test('a failed print is told with the name of its sale when the next customer is being served', async () => {
  const { rerender } = await pay()
  printer.refuse()
  await press('Print Receipt')
  await press('Print Ticket')
  // Takes the success screen away while the outcomes are still to be told, as when the cashier has
  // moved on.
  rerender(<Text>Sale</Text>)
  // The name is made of the quantity and the name of the line, and stands before the usual title.
  expect(await answerAlert('Cancel')).toMatchObject({ title: '2 × Tea: Thermal print failed' })
  await screen.findByText(/^Not printed yet: ticket "2 × Tea"/)
})

test('"Print Ticket" says what became of the ticket', async () => {
  await pay({ ticketName: 'Table 4' })
  printer.refuse()
  await press('Print Ticket')
  await screen.findByText(/^Not printed yet: ticket .*cannot be reached\.$/)
  printer.refuse(0)
  // Nothing is pressed between the refusal and this job, so the failed ticket must have been kept
  // and sent again by itself.
  await waitFor(() => expect(printer.jobs).toEqual([expect.stringMatching(/Table 4.*2 x Tea/s)]))
  await press('Print Ticket')
  await screen.findByText('Ticket was already sent to printer')
  // The second press was answered as a duplicate, so the printer still has the one job.
  expect(printer.jobs).toHaveLength(1)
})

test('who is called by the number of the receipt gets the food of that number', async () => {
  await pay()
  await press('Print Receipt')
  await waitFor(() => expect(printer.jobs).toHaveLength(1))
  await press('Print Ticket')
  await waitFor(() => expect(printer.jobs).toHaveLength(2))
  const [receipt, ticket] = printer.jobs
  // Skips the first six digits after REZ and takes the last eight: REZ00000112345678 would give
  // 12345678, which the ticket must then carry after its #.
  const number = /REZ\d{6}(\d{8})/.exec(receipt!)![1]
  expect(ticket).toContain(`#${number}\n`)
})

test('after a part is paid, the kitchen gets the number that the whole sale will have', async () => {
  const shop = await openShop()
  const tea = { id: 'tea', saleId: randomUUID(), name: 'Tea', quantity: 2, price: 2.25, totalPrice: 4.5 }
  const split = useSplitPaymentStore.getState()
  // 4.5 in three equal parts is 1.5 each. One part is committed here and the screen takes the
  // second, so the sale is still open when the ticket is printed.
  split.startEqual(4.5, 3, { amount: 4.5, cartItems: [tea as unknown as CartLine] })
  split.commitCurrentPart({ paymentType: 'Cash', paymentMethod: 'Cash', clientTxnId: randomUUID() })
  const part = { pending: 'split', amount: '1.5', cartItems: JSON.stringify([tea]) }
  await pay(part, Promise.resolve(shop))
  await press('Print Ticket')
  await waitFor(() => expect(printer.jobs).toHaveLength(1))
  // While a part is still due, the number comes from the checkout session: its last eight
  // characters in capitals.
  const number = useSplitPaymentStore.getState().checkoutSessionId!.slice(-8).toUpperCase()
  expect(printer.jobs[0]).toMatch(new RegExp(`#${number}\n[^]*Ticket ${number}\n`))
})

test('loyalty counts the whole sale when it was paid in parts', async () => {
  // A retail shop, since the loyalty button is not offered to a business like a restaurant.
  const shop = await signInToShop({ business_type: 'Retail' })
  const customerId = await shop.add('customers', { first_name: 'Neema', last_name: 'Mushi' })
  const cash = { paymentType: 'Cash Payment', paymentMethod: 'Cash' }
  const split = useSplitPaymentStore.getState()
  // The first part is 2.5 of 4.5, which leaves the 2 that is handed over below.
  split.startByAmount(4.5, 2.5, { amount: 4.5, cartItems: [], customerId })
  split.commitCurrentPart({ ...cash, clientTxnId: randomUUID() })
  const id = saveHandOver({ ...cash, amount: '2', pending: 'split', cartItems: '[]', customerId })
  const { router } = await renderScreen(<PaymentSuccessScreen handOverId={id} />)
  // Both parts end up in one payment, and the button needs the id of that payment.
  await waitFor(async () => expect(await shop.read('payments')).toHaveLength(1))
  await press('View Loyalty Qualification')
  // The amount is the 4.5 of the recorded sale and not the 2 that was paid last.
  expect(router.push).toHaveBeenCalledWith(
    expect.objectContaining({ params: expect.objectContaining({ amount: 4.5 }) }),
  )
})

test('a sale without lines has no ticket to print', async () => {
  // With no lines the ticket is skipped for a reason other than 'duplicate', which gives the
  // notice below.
  await pay({ cartItems: '[]' })
  await press('Print Ticket')
  await screen.findByText('No items to print on the ticket')
})
