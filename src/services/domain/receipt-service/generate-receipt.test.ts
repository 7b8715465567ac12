/*
 * Checks receipts from payment to finished page, as a newly signed-in owner working against a test
 * backend. The layout tests feed one cash sale through both layouts and reduce the HTML to its
 * visible texts with `textOf`, so wording, order and sums count while markup and styles do not.
 * The tests after them search the raw HTML for badges and escaping, read back the saved receipt
 * records, and fetch the mail that was delivered.
 */
import { goOffline, goOnline, signInNewOwner } from '@test/owner-session'
import { backend } from '@test/backend'

import { randomUUID } from 'node:crypto'

import { supabase } from '@/services/platform/supabase'
import { useAppStore } from '@/store/useAppStore'

import {
  generateAndSaveReceipt,
  generateQuickReceipt,
  generateReceiptFromPayment,
  reprintReceipt,
} from './generate-receipt'
import { createReceiptDataFromPayment } from './receipt-data'
import { sendReceiptEmail } from './receipt-email'
import { generateEnhancedReceiptHTML } from './receipt-layouts'
import { getReceiptHistory } from './receipt-records'

beforeAll(signInNewOwner)
// The store is shared by the whole file: without this, the test that sets "shilling" would leave
// its currency to the mail test, which expects dollars.
beforeEach(() => useAppStore.setState({ currencyCode: 'USD', currencySymbol: '$' }))
// The last two tests end offline, and a test that follows one of them needs the backend again.
afterEach(goOnline)

/**
 * The date is built from local parts, with month 2 for March, so it prints as 02:07 PM in whatever
 * time zone the tests run. The receipt number is the end of the reference, 78901234.
 */
const bare = {
  id: 1,
  reference: 'rez12345678901234',
  amount: 10,
  payment_method: 'cash',
  created_at: new Date(2026, 2, 5, 14, 7).toISOString(),
}
const modifiers = [
  { name: 'Rare', price: 0, type: 'modifier' },
  { name: 'Cheese', price: 1, type: 'addon' },
]
const line = { id: 'a', itemName: 'Burger', variationName: 'Large', quantity: 2, price_per_unit: 6 }
/**
 * Two at 6 make 12, and the discount of 2 leaves the line total of 10. With 5 in change, the
 * customer handed over 15. The add-on's price is shown, but adds nothing to these sums.
 */
const payment = {
  ...bare,
  change_given: 5,
  customer: { first_name: 'Amina', phone_number: '0754' },
  items: [{ ...line, total_price: 10, discount_amount: 2, modifiers }],
}
const business = {
  business_name: 'Grill',
  username: 'Ada',
  business_type: 'Cafe',
  city: 'Arusha',
  mobile_number: '07',
}

/** What a reader sees, piece by piece; a rule as its mark. */
const textOf = (html: string) =>
  html
    .slice(html.indexOf('<body'))
    .split(/<[^>]*>/)
    .map((piece) =>
      piece
        .trim()
        .replace(/\s/g, ' ')
        .replace(/^(.)\1{47}$/, '$1'),
    )
    .filter(Boolean)
    .join('|')

// A single "=", "-" or "." is a rule of 48 such characters, folded by `textOf`; a rule of another
// length would stay in full and fail. Whitespace is evened out too, because some ICU data puts a
// narrow no-break space before "PM".
test('the plain layout', async () => {
  expect(textOf(await generateReceiptFromPayment(payment, business))).toBe(
    'GRILL|Ada|Arusha|Tel: 07|=|RECEIPT #78901234|March 5, 2026 at 02:07 PM|Customer: Amina|Phone: 0754|-|ITEM|TOTAL|.|' +
      'Burger (Large)|2 x $6.00|$10.00|Rare|+ Cheese|$1.00|-|SUBTOTAL:|$12.00|DISCOUNT:|-$2.00|=|TOTAL:|$10.00|=|' +
      'Payment Method:|cash|Cash Tendered:|$15.00|Change Given:|$5.00|Ref:|rez12345678901234|-|' +
      'THANK YOU FOR YOUR BUSINESS!|Please keep this receipt|Visit us again soon|Powered by Dunox POS',
  )
})

test('the enhanced layout', async () => {
  // Only `createReceiptDataFromPayment` accepts a cashier, so this test calls it and the layout
  // directly instead of `generateQuickReceipt`.
  const cashier = { preferred_name: 'Juma', job_role: { name: 'Cashier' } }
  expect(
    textOf(generateEnhancedReceiptHTML(await createReceiptDataFromPayment(payment, business, cashier))),
  ).toBe(
    'GRILL|Ada - Owner|Cafe|Arusha|Tel: 07|RECEIPT #78901234|March 5, 2026 at 02:07 PM|CASH|' +
      'CUSTOMER INFORMATION|Amina|Phone: 0754|SERVED BY|Juma|Cashier|.|ITEM|AMOUNT|.|' +
      'Burger (Large)|2 × $6.00|$10.00|Rare|+ Cheese|$1.00|Discount|-$2.00|.|Subtotal:|$12.00|Total Discount:|-$2.00|' +
      'TOTAL PAID|$10.00|PAYMENT DETAILS|Method:|Cash|Cash Received:|$15.00|Change Given:|$5.00|Reference:|rez12345678901234|' +
      'THANK YOU FOR YOUR BUSINESS!|Keep this receipt for your records|Visit us again soon|Powered by Dunox POS System',
  )
})

// Intl rejects "shilling" as a currency code, so amounts are expected as the store's symbol and
// the bare number, "Sh10".
test('a sale without lines, change or people, in a currency that the device does not know', async () => {
  useAppStore.setState({ currencyCode: 'shilling', currencySymbol: 'Sh' })
  expect(textOf(await generateQuickReceipt(bare))).toContain(
    'CASH|.|ITEM|AMOUNT|.|Sale|Sh10|.|TOTAL PAID|Sh10|PAYMENT DETAILS|Method:|Cash|Reference:',
  )
  // The empty profile is passed on purpose: if it were left out, the signed-in owner's profile
  // would be read. Without lines this layout prints neither a "Sale" line nor a subtotal, unlike
  // the enhanced one above.
  expect(textOf(await generateReceiptFromPayment(bare, {}))).toContain('ITEM|TOTAL|.|-|=|TOTAL:|Sh10|=')
})

// Each expected piece spans the end of the style and the label, so colour and label are checked as
// a pair. "Vodacom" and "M-Pesa" share a label but not a colour.
test.each([
  ['Vodacom', '#00A651">M-PESA'],
  ['M-Pesa', '#666666">M-PESA'],
  ['Airtel Lipa', '#ED1C24">AIRTEL MONEY'],
  ['MasterCard', '#1565C0">CARD PAYMENT'],
])('the badge of %s', async (payment_method, badge) => {
  expect(await generateQuickReceipt({ ...bare, payment_method })).toContain(badge)
})

test.each([generateReceiptFromPayment, generateQuickReceipt])(
  'no text becomes markup: %p',
  async (generate) => {
    const x = '<x>'
    const items = [{ ...payment.items[0]!, itemName: x, variationName: x, modifiers: [{ name: x }] }]
    const html = await generate(
      { ...payment, reference: x, payment_method: x, customer: { first_name: x, phone_number: x }, items },
      { business_name: x, username: x, business_type: x, city: x, mobile_number: x },
    )
    // Case is ignored because the business name is printed in capitals, where an unescaped one
    // would read "<X>".
    expect(html).not.toMatch(/<x>/i)
  },
)

test('receipts and reprints leave their records, and offline the receipt is made all the same', async () => {
  const row = { reference: 'R-1', amount: 10, api_source: 'TERMINAL', payment_method: 'cash' }
  const { data: stored } = await supabase.from('payments').insert(row).select().single().throwOnError()
  const saved = await generateAndSaveReceipt(stored)
  expect(await reprintReceipt(stored.id)).toContain('RECEIPT #R-1')
  // No payment has this id, so nothing is made; the history below, with exactly two entries, shows
  // that no record was left either.
  expect(await reprintReceipt(19_999_999_999)).toBeNull()
  // The newest comes first. A reprint keeps the whole receipt data under `original_data`, a first
  // receipt only a short summary.
  expect(await getReceiptHistory(stored.id)).toMatchObject([
    { receipt_type: 'reprint', receipt_format: 'thermal', receipt_data: { original_data: { total: 10 } } },
    {
      id: saved!.receiptId,
      receipt_type: 'standard',
      receipt_format: 'pdf',
      receipt_data: { total_amount: 10 },
    },
  ])
  goOffline()
  // The payment is already in hand, so only the saving of the record fails, and the id is made
  // from the payment's own.
  expect(await generateAndSaveReceipt(stored)).toMatchObject({ receiptId: `temp_${stored.id}` })
})

test('a receipt is mailed with the number masked and names escaped, or the sending fails', async () => {
  // A fresh address for each run, so that the query to the mail server finds this mail alone.
  const to = `${randomUUID()}@example.com`
  const entries = [
    { reference: 'R', date: new Date(2026, 2, 5), amount: 1500, recipient: '0754210336', provider: '<x>' },
  ]
  await sendReceiptEmail(to, entries, 1500)
  const [mail] = (await (await fetch(`${backend.mailUrl}?to=${to}`)).json()) as { html: string }[]
  // `textOf` does not decode entities, so the provider's name shows up in its escaped form.
  expect(textOf(mail!.html)).toBe(
    'Payment Receipt|$1,500.00|&#60;x&#62;|****0336|$1,500.00|05-03-2026|Pleasure doing business with you|Dunox',
  )
  // Searches the whole mail, including the subject and the head of the page, which `textOf` cuts
  // off.
  expect(JSON.stringify(mail)).not.toContain('0754210336')
  // Unlike the receipt functions, which answer null, a mail that cannot be sent must reach the
  // caller as an error.
  await expect(sendReceiptEmail('no address', entries, 1500)).rejects.toThrow()
  goOffline()
  await expect(sendReceiptEmail(to, entries, 1500)).rejects.toThrow()
})
