import type { CartLine } from '@/types/cart'
import type { BusinessProfile } from '@/types/profile'

import { buildSuccessReceiptHtml, type SuccessReceipt } from './success-receipt-html'

const soda = { name: 'Soda', price: 50, quantity: 2, totalPrice: 100 } as CartLine

/** What a customer reads, line by line. */
function print(receipt: Partial<SuccessReceipt>): string[] {
  const html = buildSuccessReceiptHtml(
    {
      business: null,
      reference: 'REZ12345678900042',
      now: new Date(2026, 2, 5, 9, 7),
      cartItems: [soda],
      amount: 100,
      paymentType: 'Cash Payment',
      paymentMethod: 'Cash',
      change: 0,
      serverName: 'Asha Juma',
      ...receipt,
    },
    (amount) => `$${amount}`,
  )
  const body = html.slice(html.indexOf('<body>'))
  return body
    .replaceAll('</span><span>', ' | ')
    .replaceAll(/<[^>]*>/g, '')
    .split('\n')
}

test('a whole receipt', () => {
  const business = {
    ...{ business_name: 'Harbour Store', username: 'Asha', mobile_number: '0754' },
    ...{ address_line_1: '1 Quay', address_line_2: '', city: 'Tanga', postal_code: null },
  } as BusinessProfile
  const customer = { customerName: 'Neema', customerPhone: '0744' }
  expect(print({ business, ...customer }).filter(Boolean)).toEqual([
    'HARBOUR STORE',
    'Asha',
    '1 Quay, Tanga',
    'Tel: 0754',
    '='.repeat(48),
    'RECEIPT #78900042',
    'March 5, 2026 at 09:07 AM',
    'Customer: Neema',
    'Phone: 0744',
    '-'.repeat(48),
    'ITEM | TOTAL',
    '.'.repeat(48),
    'Soda',
    '2 x $50 | $100',
    '-'.repeat(48),
    'SUBTOTAL: | $100',
    '='.repeat(48),
    'TOTAL: | $100',
    '='.repeat(48),
    'Server: | Asha Juma',
    'Payment Method: | Cash',
    'Ref: | REZ12345678900042',
    '-'.repeat(48),
    'THANK YOU FOR YOUR BUSINESS!',
    'Please keep this receipt',
    'Visit us again soon',
    'Powered by Dunox POS',
  ])
})

test.each<{ why: string; receipt: Partial<SuccessReceipt>; has: string[]; lacks?: string }>([
  {
    why: 'no name is taken for markup',
    receipt: { cartItems: [{ ...soda, name: '<img src=x onerror="alert(1)"> & Sons' }] },
    has: ['&#60;img src=x onerror=&#34;alert(1)&#34;&#62; &#38; Sons'],
  },
  {
    why: 'a business without a profile',
    receipt: {},
    has: ['YOUR BUSINESS', 'Business Owner', 'Business Address'],
    lacks: 'Tel:',
  },
  {
    why: 'what the lines come to beyond the amount is a discount',
    receipt: { amount: 80 },
    has: ['SUBTOTAL: | $100', 'DISCOUNT: | -$20', 'TOTAL: | $80'],
  },
  {
    why: 'the residue of fractions is none',
    receipt: { amount: 99.99999999999999 },
    has: [],
    lacks: 'DISCOUNT',
  },
  {
    why: 'a unit costs what was typed, with its options',
    receipt: {
      cartItems: [{ ...soda, customPrice: 40, modifiersTotal: 5, totalPrice: 90, variationName: 'Large' }],
    },
    has: ['Soda (Large)', '2 x $45 | $90'],
  },
  {
    why: 'change was given',
    receipt: { amount: 20, change: 5 },
    has: ['Cash Tendered: | $25', 'Change Given: | $5'],
  },
  {
    why: 'a payment without goods',
    receipt: { cartItems: [], amount: 60 },
    has: ['Cash Payment', '1 x $60 | $60', 'TOTAL: | $60'],
    lacks: 'SUBTOTAL',
  },
  {
    why: 'of a long reference, its first 32 characters count',
    receipt: { reference: `${'x'.repeat(24)}abcdefgh-9` },
    has: ['RECEIPT #ABCDEFGH'],
  },
])('$why', ({ receipt, has, lacks }) => {
  const lines = print(receipt)
  expect(lines).toEqual(expect.arrayContaining(has))
  if (lacks) expect(lines.join()).not.toContain(lacks)
})

const taxed = (totalPrice: number, ...taxes: [name: string, amount: number, method?: string][]) =>
  ({
    ...soda,
    totalPrice,
    taxDetails: taxes.map(([name, amount, method = 'additive']) => ({ name, amount, method })),
  }) as CartLine

test.each([
  {
    why: 'added tax has its row',
    receipt: { cartItems: [taxed(30, ['Levy', 3]), taxed(10, ['Levy', 1])], amount: 44 },
    rows: ['SUBTOTAL: | $40', 'LEVY: | $4'],
  },
  {
    why: 'the discount is the one that was given',
    receipt: { cartItems: [taxed(8160, ['Levy', 216])], discount: 6000, amount: 2376 },
    rows: ['SUBTOTAL: | $8160', 'DISCOUNT: | -$6000', 'LEVY: | $216'],
  },
  {
    why: 'inclusive tax adds nothing',
    receipt: { cartItems: [taxed(118, ['VAT', 18, 'inclusive'])], amount: 118 },
    rows: ['SUBTOTAL: | $118'],
  },
  {
    why: 'no cent is lost in rounding',
    receipt: { cartItems: [taxed(10.1, ['City', 0.404], ['State', 0.404])], amount: 10.908 },
    rows: ['SUBTOTAL: | $10.1', 'CITY: | $0.4', 'STATE: | $0.41'],
  },
  {
    why: 'no more is taken off than there is',
    receipt: { cartItems: [taxed(100)], discount: 250, amount: 0 },
    rows: ['SUBTOTAL: | $100', 'DISCOUNT: | -$100'],
  },
  {
    why: 'lines that do not name their tax',
    receipt: { discount: 20, amount: 88 },
    rows: ['SUBTOTAL: | $100', 'DISCOUNT: | -$20', 'TAX: | $8'],
  },
])('the sums add up: $why', ({ receipt, rows }) => {
  const lines = print(receipt)
  const sums = lines.slice(lines.indexOf(rows[0]!))
  expect(sums.slice(0, sums.indexOf('='.repeat(48)))).toEqual(rows)
})
