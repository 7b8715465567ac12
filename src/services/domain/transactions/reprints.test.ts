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

  const statusOn = (text: string) => /Status:\s*([A-Z]+)/.exec(text.replace(/<[^>]*>/g, ''))?.[1]
  expect([thermal, full, brief].map(statusOn)).toEqual([says, says, says])
  expect(full.includes('TOTAL PAID')).toBe(!says)
  expect(/Card +\S*\d/.test(thermal)).toBe(!says)
})
