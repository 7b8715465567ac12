import { aReceipt } from '@test/receipts'

beforeEach(() => {
  for (const method of ['warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
})

test.each([
  { why: 'no unit price', line: { price: 0, totalPrice: 10, quantity: 2 }, item: { price: 5, total: 10 } },
  { why: 'no total', line: { price: 5, quantity: 0 }, item: { name: 'Unknown Item', quantity: 1, total: 5 } },
  {
    why: 'discounted to 0',
    line: { price: 5, totalPrice: 0, manualDiscountAmount: 5 },
    item: { total: 0, discount: 5 },
  },
  {
    why: 'a typed price and options',
    line: { price: 5, customPrice: 6, modifiersTotal: 1, quantity: 2, totalPrice: 14 },
    item: { price: 7, total: 14 },
  },
])('a line: $why', ({ line, item }) => {
  expect(aReceipt({ cartItems: [null, line] })).toMatchObject({ items: [item], subtotal: item.total })
})

test('taxes are merged by name and method', () => {
  const vat = (method: string, amount: number) => ({ name: ' VAT', method, amount })
  const cartItems = [
    { taxAmount: 1, taxDetails: [vat('inclusive', 1), vat('additive', 0), { amount: 3 }] },
    { tax_amount: 2, tax_details: JSON.stringify([vat('Additive', 2)]) },
    { taxAmount: 1, taxDetails: [vat('inclusive', 1)] },
    { taxAmount: NaN, tax_details: '{oops' },
  ]
  expect(aReceipt({ cartItems })).toMatchObject({
    tax: 4,
    taxBreakdown: [
      { name: 'VAT', method: 'inclusive', amount: 2 },
      { name: 'VAT', method: 'exclusive', amount: 2 },
    ],
  })
})

test.each([
  { why: 'what is paid above the lines', sale: { amount: 12 }, tax: 2 },
  { why: 'less is paid', sale: { amount: 9 }, tax: 0 },
  { why: 'a discount above the subtotal', sale: { amount: 3, discountAmount: 12 }, tax: 3 },
  { why: 'no lines: the amount is not all tax', sale: { amount: 12, cartItems: [] }, tax: 0 },
])('the tax when no line names one: $why', ({ sale, tax }) => {
  expect(aReceipt(sale).tax).toBe(tax)
})
