/*
 * Checks how a payment becomes receipt data: the sums, the fallbacks for missing names and the
 * reading of stored modifiers. `aLine` and `aPayment` build a valid line and sale, and each case
 * overrides only what it is about. No backend or sign-in is needed, as everything comes from the
 * arguments.
 */
import {
  createReceiptDataFromPayment,
  parseReceiptModifiers,
  type ReceiptLineInput,
  type ReceiptPaymentInput,
} from './receipt-data'

/**
 * Two at 500 make 1000. `total_price` is what remains after the line's own discount, so a case
 * that sets a discount has to lower it as well.
 */
const aLine = (over: Partial<ReceiptLineInput> = {}): ReceiptLineInput => ({
  id: 'line',
  quantity: 2,
  price_per_unit: 500,
  total_price: 1000,
  itemName: 'Chapati',
  ...over,
})

const aPayment = (over: Partial<ReceiptPaymentInput> = {}): ReceiptPaymentInput => ({
  id: 10000000001,
  reference: 'REZ-1',
  amount: 1000,
  created_at: '2026-03-05T08:00:00Z',
  ...over,
})

// In the cases with lines, the subtotal less the discount plus added taxes must give the total.
// With both discounts, 950 + 50 restores the subtotal of 1000, and 100 + 50 are taken off to reach
// 850. Where 1300 was due and 1200 paid, the missing 100 becomes a discount. An additive tax comes
// after the discount, 1000 - 100 + 162 = 1062, while an inclusive one is listed but changes no
// sum. Without lines there is nothing to add up, so the subtotal stays 0.
test.each([
  {
    why: 'a discount of a line',
    payment: { amount: 1250, items: [aLine(), aLine({ total_price: 250, discount_amount: 50 })] },
    sums: { subtotal: 1300, discount: 50, total: 1250 },
  },
  {
    why: 'a discount of the whole cart',
    payment: { amount: '900', discount_amount: '100', items: [aLine()] },
    sums: { subtotal: 1000, discount: 100, total: 900 },
  },
  {
    why: 'both at once',
    payment: { amount: 850, discount_amount: 100, items: [aLine({ total_price: 950, discount_amount: 50 })] },
    sums: { subtotal: 1000, discount: 150, total: 850 },
  },
  {
    why: 'less paid without a discount on record',
    payment: { amount: 1200, items: [aLine(), aLine({ total_price: 300 })] },
    sums: { subtotal: 1300, discount: 100, total: 1200 },
  },
  {
    why: 'a tax on top of a discounted cart',
    payment: {
      amount: 1062,
      discount_amount: 100,
      items: [aLine({ tax_details: '[{"name":"VAT","method":"additive","amount":162}]' })],
    },
    sums: {
      subtotal: 1000,
      discount: 100,
      total: 1062,
      taxes: [{ name: 'VAT', amount: 162, isAdded: true }],
    },
  },
  {
    why: 'a tax inside the prices',
    payment: {
      amount: 1000,
      items: [aLine({ tax_details: [{ name: 'VAT', method: 'inclusive', amount: 152.5 }] })],
    },
    sums: {
      subtotal: 1000,
      discount: 0,
      total: 1000,
      taxes: [{ name: 'VAT', amount: 152.5, isAdded: false }],
    },
  },
  {
    why: 'no lines',
    payment: { amount: 900, discount_amount: 100, items: null },
    sums: { subtotal: 0, discount: 100, total: 900 },
  },
])('a receipt adds up: $why', async ({ payment, sums }) => {
  // Only the fields named in `sums` are compared, so a case without `taxes` says nothing about
  // them.
  expect(await createReceiptDataFromPayment(aPayment(payment), {})).toMatchObject(sums)
})

test('names that are missing leave no gaps', async () => {
  // Null and empty text must both count as missing: the last name gets no space in front, and the
  // empty phone number becomes undefined.
  const customer = { first_name: null, last_name: 'Mushi', phone_number: '' }
  const cashier = { preferred_name: 'Ada', last_name: null, job_role: { name: 'Cashier' } }
  const payment = aPayment({ customer, items: [aLine({ itemName: null })] })
  expect(await createReceiptDataFromPayment(payment, { business_name: '' }, cashier)).toMatchObject({
    businessName: 'Your Business',
    businessOwner: 'Business Owner',
    businessAddress: 'Business Address',
    customerName: 'Mushi',
    customerPhone: undefined,
    cashierName: 'Ada',
    cashierRole: 'Cashier',
    paymentMethod: 'Cash',
    paymentType: 'Sale',
    items: [{ name: 'Unknown Item' }],
  })
  // Without an address, the location type decides between "Mobile Business" and the general
  // "Business Address".
  const anonymous = await createReceiptDataFromPayment(aPayment(), { location_type: 'Mobile location' })
  expect(anonymous).toMatchObject({ businessAddress: 'Mobile Business', items: [] })
  // With no customer or cashier the keys themselves are left out, not set to undefined.
  expect(anonymous).not.toHaveProperty('customerName')
  expect(anonymous).not.toHaveProperty('cashierName')
})

// Text that is not JSON, and JSON that is not a list, give no modifiers instead of an error. In a
// list, the price "50" becomes the number 50, and an empty entry is kept with an empty name and
// price 0.
test.each([
  { stored: null, modifiers: [] },
  { stored: 'Extra cheese', modifiers: [] },
  { stored: '{"name":"Ice"}', modifiers: [] },
  {
    stored: '[{"name":"Ice","price":"50","type":"modifier"},{}]',
    modifiers: [
      { name: 'Ice', price: 50, type: 'modifier' },
      { name: '', price: 0 },
    ],
  },
  {
    stored: [{ name: 'Ice', price: 50, type: 'addon' }],
    modifiers: [{ name: 'Ice', price: 50, type: 'addon' }],
  },
])('the options of a line stored as $stored', ({ stored, modifiers }) => {
  // `toEqual` ignores undefined keys, so the empty entry matches although its `type` is present as
  // undefined.
  expect(parseReceiptModifiers(stored)).toEqual(modifiers)
})
