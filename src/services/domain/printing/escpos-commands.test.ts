import { aReceipt, printedAt } from '@test/receipts'

import { useAppStore } from '@/store/useAppStore'

import { ESCPOSCommands } from './escpos-commands'
import type { DepartmentTicketData } from './layouts/department-ticket'
import { applyThermalFormatting, generateHTMLDepartmentTicket } from './layouts/plain-ticket'
import type { ReceiptData } from './receipt-data'

const { generateReceiptPayload, generateBillPayload, generateOnlineOrderBillPayload } = ESCPOSCommands

/** The lines between two texts, without their alignment, rules and padding. */
const rowsOf = (payload: string, from: string, to: string) =>
  payload
    .slice(payload.indexOf(from), payload.indexOf(to))
    .replace(/\[L\]|<\/?b>|[-=]{42}/g, '')
    .split('\n')
    .map((line) => line.trim().replace(/ +/g, ' '))
    .filter(Boolean)

beforeEach(() => useAppStore.setState({ currencySymbol: '$', currencyCode: 'USD' }))

test.each([
  { amount: 4.5, currencySymbol: '$', printed: '$4.50' },
  { amount: 5, currencySymbol: '$', printed: '$5' },
  { amount: 999.996, currencySymbol: '$', printed: '$1,000' },
  { amount: 1999.49, currencySymbol: '', printed: '$1,999.49' },
  { amount: -2.5, currencySymbol: 'TSh', printed: 'TSh-2.50' },
  { amount: -1e-15, currencySymbol: '$', printed: '$0' },
  { amount: 25000, currencySymbol: '€', printed: 'EUR25,000' },
])('$amount prints as $printed', ({ amount, currencySymbol, printed }) => {
  useAppStore.setState({ currencySymbol, currencyCode: 'EUR' })
  expect(ESCPOSCommands.formatPrice(amount)).toBe(printed)
})

test.each<{ why: string; sums: Partial<ReceiptData>; rows: string[] }>([
  {
    why: 'added tax',
    sums: { subtotal: 100, tax: 18, total: 118 },
    rows: ['Sub Total: $100', 'Tax (Exclusive): $18'],
  },
  {
    why: 'contained tax',
    sums: { subtotal: 118, tax: 18, total: 118 },
    rows: ['Sub Total: $118', 'Tax (Inclusive): $18'],
  },
  {
    why: 'both',
    sums: { subtotal: 110, tax: 18, total: 118 },
    rows: ['Sub Total: $110', 'Tax (Inclusive): $10', 'Tax (Exclusive): $8'],
  },
  {
    why: 'a discount beside named taxes',
    sums: {
      subtotal: 60000,
      discountAmount: 6000,
      total: 54216,
      taxBreakdown: [
        { name: 'City', method: 'exclusive', amount: 216 },
        { name: 'Levy', method: 'inclusive', amount: 50 },
      ],
    },
    rows: ['Sub Total: $60,000', 'Discount Total: -$6,000', 'Levy (Inclusive) $50', 'City (Exclusive) $216'],
  },
  {
    why: 'cents',
    sums: { subtotal: 105, discountAmount: 10.5, tax: 17.01, total: 111.51 },
    rows: ['Sub Total: $105', 'Discount Total: -$10.50', 'Tax (Exclusive): $17.01'],
  },
  {
    why: 'parts of cents that would miss the total',
    sums: { subtotal: 10, discountAmount: 1.006, tax: 1.613, total: 10.607 },
    rows: ['Sub Total: $10', 'Discount Total: -$1.01', 'Tax (Exclusive): $1.61', 'Rounding: $0.01'],
  },
  {
    why: 'a phone that has paid whole shillings had no discount',
    sums: { subtotal: 100.5, discountAmount: 0.5, total: 100, paymentMethod: 'M-Pesa' },
    rows: ['Sub Total: $100.50', 'Rounding: -$0.50'],
  },
  {
    why: 'half a dollar off, paid in cash, is a discount',
    sums: { subtotal: 3.5, discountAmount: 0.5, total: 3, paymentMethod: 'Cash' },
    rows: ['Sub Total: $3.50', 'Discount Total: -$0.50'],
  },
  {
    why: 'what fractions leave is no tax',
    sums: { subtotal: 10, tax: 1e-15, total: 10 },
    rows: ['Sub Total: $10'],
  },
  {
    why: 'a discount above the subtotal',
    sums: { subtotal: 10, discountAmount: 12, total: 0 },
    rows: ['Sub Total: $10', 'Discount Total: -$10'],
  },
])('the rows of a receipt add up: $why', ({ sums, rows }) => {
  expect(rowsOf(generateReceiptPayload({ ...aReceipt(), ...sums }), 'Sub Total', '<b>Total:')).toEqual(rows)
})

test.each([
  { why: 'added', total: 12, rows: ['Sub Total: $10', 'Tax: $2'] },
  { why: 'contained', total: 10, rows: ['Sub Total: $10'] },
])('a bill names its tax only when it comes on top: $why', ({ total, rows }) => {
  expect(rowsOf(generateBillPayload({ ...aReceipt(), tax: 2, total }), 'Sub Total', 'TOTAL DUE')).toEqual(
    rows,
  )
})

test('a long name gives way to a long amount', () => {
  const cartItems = [{ name: 'Grilled lobster for the whole table', price: 1234567.5 }]
  expect(generateReceiptPayload(aReceipt({ cartItems }))).toContain(
    '>1x   Grilled lobster for the $1,234,567.50<',
  )
})

test('item lines: a gift, a long name, a fraction', () => {
  const cartItems = [
    { name: 'Tea', variationName: 'Standard', price: 5, totalPrice: 0, itemDiscount: { discountAmount: 5 } },
    { name: 'Weißwurst with sweet mustard and a pretzel', variationName: 'DEFAULT', quantity: 0.5, price: 8 },
  ]
  expect(rowsOf(generateReceiptPayload(aReceipt({ cartItems })), '1x', 'Sub Total')).toEqual([
    '1x Tea (Standard) $0',
    'Discount: -$5',
    '0.5x Weisswurst with sweet m $4',
  ])
})

test.each([
  {
    paper: '80 mm',
    width: 42,
    rows: ['1x Iron sheets (Pack) $1,234.50', '36x Iron sheets, 28 gauge $9', '(Pack)'],
  },
  {
    paper: '58 mm',
    width: 32,
    rows: ['1x Iron sheets $1,234.50', '(Pack)', '36x Iron sheets, 28 gauge $9', '(Pack)'],
  },
])('a size is never cut off: $paper', ({ width, rows }) => {
  const cartItems = [
    { name: 'Iron sheets', variationName: 'Pack', price: 1234.5 },
    { name: 'Iron sheets, 28 gauge', variationName: 'Pack', quantity: 36, price: 0.25 },
  ]
  const payload = generateReceiptPayload(aReceipt({ cartItems }), width)
  expect(rowsOf(payload, '1x', '    @')).toEqual(rows)
})

test('a pickup order prints neither address nor delivery notes', () => {
  const order = { ...aReceipt(), orderType: 'pickup', deliveryAddress: 'Hill Road', deliveryNotes: 'Ring' }
  expect(generateOnlineOrderBillPayload(order)).toContain('PICKUP ORDER')
  expect(generateOnlineOrderBillPayload(order)).not.toMatch(/Hill Road|Ring/)
})

const aTicket = (over: Partial<DepartmentTicketData> = {}): DepartmentTicketData => ({
  ticketId: '#A1',
  ticketName: 'Table 4',
  dateTime: printedAt,
  serviceType: 'Dine in',
  items: [{ note: 'no ice, ,lemon' }],
  ...over,
})

test('no field of any layout can carry a command or markup', () => {
  const payloadsWith = (text: string) => {
    const items = [
      {
        name: text,
        variationName: text,
        note: text,
        quantity: 1,
        price: 1,
        total: 1,
        modifiers: [{ name: text }],
      },
    ]
    const data: ReceiptData = {
      ...aReceipt(),
      items,
      taxBreakdown: [{ name: text, amount: 1 }],
      orderType: 'delivery',
      storeName: text,
      receiptNumber: text,
      cashier: text,
      paymentMethod: text,
      customerName: text,
      contactEmail: text,
      contactPhone: text,
      transactionId: text,
      deliveryAddress: text,
      deliveryNotes: text,
      customerNotes: text,
    }
    const ticket = aTicket({
      items,
      departmentName: text,
      ticketId: text,
      ticketName: text,
      teamMember: text,
      serviceType: text,
    })
    const {
      generateTestReceipt,
      generateSimpleTest,
      generateCPCLTest,
      generateRawByteTest,
      generateThermalPrinterTagTest,
    } = ESCPOSCommands
    return [
      ...[generateReceiptPayload, generateBillPayload, generateOnlineOrderBillPayload].map((layout) =>
        layout(data),
      ),
      ESCPOSCommands.generateTicketPayload(ticket),
      generateHTMLDepartmentTicket(ticket),
      ESCPOSCommands.generateReceipt({ ...data, businessName: text, date: printedAt }),
      ...[
        generateTestReceipt,
        generateSimpleTest,
        generateCPCLTest,
        generateRawByteTest,
        generateThermalPrinterTagTest,
      ].map((page) => page(text, text)),
    ]
  }
  const activeParts = (payload: string) => payload.match(/[^ -~]|\[[LCR]\]|<\/?b>/gi)
  expect(payloadsWith('\x1bp䄛[R]<b>').map(activeParts)).toEqual(payloadsWith('x').map(activeParts))
})

test('a department ticket', () => {
  const payload = ESCPOSCommands.generateTicketPayload(aTicket({ departmentName: 'General', isUpdate: true }))
  const large = (text: string) => `\x1bE\x01\x1d!\x11${text}\n\x1d!\x00\x1bE\x00`
  expect(payload).toContain(
    `\x1b@\n\x1ba\x01${large('*** REPRINT ***')}\n\x1ba\x01${large('*** KITCHEN ***')}\n`,
  )
  expect(payload).toContain(`${large('1 x Unknown Item')}   ( no ice )\n   ( lemon )\n\n`)
  expect(payload.endsWith('Kitchen ticket\n\n\n\x1bd\x03\x1dVB\x00')).toBe(true)
  expect(ESCPOSCommands.generateTicketPayload(aTicket({ items: [] }))).toContain('No items found\n')
})

test('a plain ticket is styled line by line', () => {
  const markup = applyThermalFormatting(generateHTMLDepartmentTicket(aTicket({ departmentName: 'Bar' })))
  const dots = `[C]${'.'.repeat(42)}`
  expect(markup.split('\n').filter(Boolean)).toEqual([
    "[C]<font size='big'><b>*** Bar ***</b></font>",
    '[C]<b>#A1</b>',
    "[C]<font size='big'><b>Table 4</b></font>",
    expect.stringMatching(/^\[L\]05\/03\/2026 \d\d.07/),
    dots,
    '[C]<b>Dine in</b>',
    dots,
    "[L]<font size='big'><b>1 x Unknown Item</b></font>",
    '[L]    no ice',
    '[L]    lemon',
    dots,
    '[L]    Prepare and serve items above',
    '[L]    Kitchen ticket',
  ])
})
