/*
 * Reprints stored sales on a test printer and as the two pages, and compares what they say. The
 * three must agree on whether a sale is paid, and must show the server, options and taxes where
 * they have them.
 */
import { assignPrinter } from '@test/assign-printer'
import { startPrinter, type TestPrinter } from '@test/printer'
import { signInToShop } from '@test/shop'
import { aSoldLine, aTransaction } from '@test/transactions'

import { generateBriefReceipt, generateReceiptForPayment, printStoredReceipt } from './reprints'

let printer: TestPrinter
beforeEach(async () => {
  await signInToShop()
  printer = await startPrinter()
  await assignPrinter(printer.record, 'receipts')
})
afterEach(() => printer.switchOff())

// A missing status counts as paid. The others are printed in capitals, whatever case they are
// stored in.
test.each([
  { payment_status: 'completed', says: undefined },
  { payment_status: 'paid', says: undefined },
  { payment_status: null, says: undefined },
  { payment_status: 'unpaid', says: 'UNPAID' },
  { payment_status: 'partial', says: 'PARTIAL' },
  { payment_status: 'Pending', says: 'PENDING' },
  { payment_status: 'failed', says: 'FAILED' },
])('only a paid sale is reprinted as paid: $payment_status', async ({ payment_status, says }) => {
  const payment = aTransaction({ payment_status, items: [aSoldLine()] })
  await printStoredReceipt(payment, { paymentMethod: 'Card' })
  const [thermal = ''] = printer.jobs
  const full = await generateReceiptForPayment(payment)
  const brief = await generateBriefReceipt(payment, String)

  // Tags are removed first, so that one pattern reads the printed text and both pages. Without a
  // status line it gives undefined.
  const statusOn = (text: string) => /Status:\s*([A-Z]+)/.exec(text.replace(/<[^>]*>/g, ''))?.[1]
  expect([thermal, full, brief].map(statusOn)).toEqual([says, says, says])
  expect(full.includes('TOTAL PAID')).toBe(!says)
  // The payment method stands beside an amount only when the sale is paid.
  expect(/Card +\S*\d/.test(thermal)).toBe(!says)
})

test('a reprint tells who served, and the options and taxes that make up the price', async () => {
  // The numbers fit together: 1,000 plus the deposit of 500 is 1,500 each, two make 3,000, and the
  // tax of 540 on top gives 3,540.
  const soda = aSoldLine({
    quantity: 2,
    price_per_unit: 1000,
    total_price: 3000,
    tax_amount: 540,
    modifiers: [{ name: 'Deposit', price: 500, type: 'addon' }],
    tax_details: '[{"name":"VAT","method":"additive","amount":540}]',
  })
  const teamMember = { id: 'neema', preferred_name: 'Neema', last_name: 'Mushi', job_role: null }
  const payment = aTransaction({ amount: 3540, items: [soda], teamMember })
  await printStoredReceipt(payment, {})
  // The s flag lets .* cross line ends, so this also checks the order of the parts.
  expect(printer.jobs[0]).toMatch(/Server\W+Neema Mushi.*@ \D*1,500 each.*VAT \(Exclusive\) +\D*540/s)

  const page = (await generateReceiptForPayment(payment)).replace(/<[^>]*>/g, ' ')
  expect(page).toMatch(
    /SERVED BY\s+Neema Mushi.*\+ Deposit\D+500.*Subtotal:\D+3,000.*VAT:\D+540.*TOTAL PAID\D+3,540/s,
  )
})
