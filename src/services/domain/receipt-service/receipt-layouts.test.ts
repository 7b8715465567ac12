import { bookedLinesOf } from '@/services/domain/payments/booked-lines'
import { useAppStore } from '@/store/useAppStore'
import type { CartLine } from '@/types/cart'
import type { BusinessProfile } from '@/types/profile'

import { createReceiptDataFromPayment, type ReceiptPaymentInput } from './receipt-data'
import { buildSuccessReceiptHtml } from './receipt-layouts'

beforeEach(() => useAppStore.setState({ currencyCode: 'USD', currencySymbol: '$' }))

const soda = { name: 'Soda', price: 50, quantity: 2, totalPrice: 100 } as CartLine

interface Sale extends Partial<Omit<ReceiptPaymentInput, 'amount' | 'items'>> {
  business?: Partial<BusinessProfile>
  cartItems?: CartLine[]
  amount?: number
  discount?: number
}

/** What a customer reads, line by line. */
async function print({ business = {}, cartItems = [soda], amount = 100, discount = 0, ...payment }: Sale) {
  const sold = {
    id: 1,
    reference: 'REZ12345678900042',
    payment_method: 'Cash',
    api_source: 'Cash Payment',
    created_at: new Date(2026, 2, 5, 9, 7).toISOString(),
    discount_amount: discount,
    amount,
    items: bookedLinesOf(cartItems, { amount, discountAmount: discount }),
    ...payment,
  }
  const cashier = { preferred_name: 'Asha', last_name: 'Juma' }
  const html = buildSuccessReceiptHtml(await createReceiptDataFromPayment(sold, business, cashier))
  const body = html.slice(html.indexOf('<body>'))
  return body
    .replaceAll('</span><span>', ' | ')
    .replaceAll(/<[^>]*>|\.00\b/g, '')
    .split('\n')
    .filter(Boolean)
}

test('a whole receipt', async () => {
  const business = {
    business_name: 'Harbour Store',
    username: 'Asha',
    mobile_number: '0754',
    address_line_1: '1 Quay',
    address_line_2: '',
    city: 'Tanga',
    postal_code: null,
  } as BusinessProfile
  const customer = { first_name: 'Neema', phone_number: '0744' }
  expect(await print({ business, customer })).toEqual([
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

test.each<{ why: string; sale: Sale; has: string[]; lacks?: string }>([
  {
    why: 'no name is taken for markup',
    sale: { cartItems: [{ ...soda, name: '<img src=x onerror="alert(1)"> & Sons' }] },
    has: ['&#60;img src=x onerror=&#34;alert(1)&#34;&#62; &#38; Sons'],
  },
  {
    why: 'a business without a profile',
    sale: {},
    has: ['YOUR BUSINESS', 'Business Owner', 'Business Address'],
    lacks: 'Tel:',
  },
  {
    why: 'what the lines come to beyond the amount is a discount',
    sale: { amount: 80 },
    has: ['SUBTOTAL: | $100', 'DISCOUNT: | -$20', 'TOTAL: | $80'],
  },
  {
    why: 'the residue of fractions is none',
    sale: { amount: 99.99999999999999 },
    has: [],
    lacks: 'DISCOUNT',
  },
  {
    why: 'a unit costs what was typed',
    sale: { cartItems: [{ ...soda, customPrice: 40, totalPrice: 80, variationName: 'Large' }], amount: 80 },
    has: ['Soda (Large)', '2 x $40 | $80'],
  },
  {
    why: 'change was given',
    sale: { amount: 20, change_given: 5 },
    has: ['Cash Tendered: | $25', 'Change Given: | $5'],
  },
  {
    why: 'a payment without goods',
    sale: { cartItems: [], amount: 60 },
    has: ['Cash Payment', '1 x $60 | $60', 'TOTAL: | $60'],
    lacks: 'SUBTOTAL',
  },
  {
    why: 'the money has yet to come in',
    sale: { payment_status: 'Pending' },
    has: ['TOTAL: | $100', 'Status: | PENDING'],
  },
])('$why', async ({ sale, has, lacks }) => {
  const lines = await print(sale)
  expect(lines).toEqual(expect.arrayContaining(has))
  if (lacks) expect(lines.join()).not.toContain(lacks)
})

const taxed = (totalPrice: number, ...taxes: [name: string, amount: number, method?: string][]) =>
  ({
    ...soda,
    price: totalPrice,
    quantity: 1,
    totalPrice,
    taxDetails: taxes.map(([name, amount, method = 'additive']) => ({ name, amount, method })),
  }) as CartLine

test.each([
  {
    why: 'added tax has its row',
    sale: { cartItems: [taxed(30, ['Levy', 3]), taxed(10, ['Levy', 1])], amount: 44 },
    rows: ['SUBTOTAL: | $40', 'Levy: | $4'],
  },
  {
    why: 'the discount is the one that was given',
    sale: { cartItems: [taxed(8160, ['Levy', 216])], discount: 6000, amount: 2376 },
    rows: ['SUBTOTAL: | $8,160', 'DISCOUNT: | -$6,000', 'Levy: | $216'],
  },
  {
    why: 'inclusive tax adds nothing',
    sale: { cartItems: [taxed(118, ['VAT', 18, 'inclusive'])], amount: 118 },
    rows: ['SUBTOTAL: | $118', 'VAT (Inclusive): | $18'],
  },
  {
    why: 'no cent is lost in rounding',
    sale: { cartItems: [taxed(10.1, ['City', 0.404], ['State', 0.404])], amount: 10.908 },
    rows: ['SUBTOTAL: | $10.10', 'City: | $0.41', 'State: | $0.40'],
  },
  {
    why: 'a phone pays whole shillings',
    sale: {
      cartItems: [taxed(100, ['Levy', 2.5])],
      discount: 0.5,
      amount: 102,
      payment_method: 'M-Pesa',
    },
    rows: ['SUBTOTAL: | $100', 'Rounding: | -$0.50', 'Levy: | $2.50'],
  },
  {
    why: 'no more is taken off than there is',
    sale: { cartItems: [taxed(100)], discount: 250, amount: 0 },
    rows: ['SUBTOTAL: | $100', 'DISCOUNT: | -$100'],
  },
  {
    why: 'lines that do not name their tax',
    sale: { discount: 20, amount: 88 },
    rows: ['SUBTOTAL: | $100', 'DISCOUNT: | -$20', 'Tax: | $8'],
  },
])('the sums add up: $why', async ({ sale, rows }) => {
  const lines = await print(sale)
  const sums = lines.slice(lines.indexOf(rows[0]!))
  expect(sums.slice(0, sums.indexOf('='.repeat(48)))).toEqual(rows)
})
