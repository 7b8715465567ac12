import { audit, type Guest, type StoredPayment } from './audit'

const guest: Guest = {
  name: 'Ann',
  customerId: 'ann',
  phone: '255',
  dish: 'Chips',
  taken: 2000,
  sold: 2,
  mayBeSold: [],
}
const receipt = '[L]<b>2x   Chips  $20</b>\n[L]Sub Total:  $20\n[L]<b>Total:  $20</b>\n'
const sale: StoredPayment = {
  reference: 'R1',
  customerId: 'ann',
  amount: 2000,
  discount: 0,
  status: 'completed',
  method: 'cash',
  parts: [],
  lines: [{ dish: 'Chips', quantity: 2, total: 2000, addedTax: 0, includedTax: 0 }],
  receipt,
}
const paidByPhone = { key: '1', phone: '255', amount: 20, status: 'completed' as const }
const twice = { ...sale, status: 'Paid Twice', lines: [] }

interface Row {
  why: string
  payments: StoredPayment[]
  guest?: Partial<Guest>
  asked?: (typeof paidByPhone)[]
  gone?: number
  received?: number
  wrong?: string[]
}

test.each<Row>([
  { why: 'paid once', payments: [sale] },
  { why: 'not recorded', payments: [], wrong: ['MONEY LOST', 'WRONG GOODS'] },
  { why: 'one payment too much', payments: [sale, sale], wrong: ['MONEY INVENTED', 'WRONG GOODS'] },
  {
    why: 'paid by phone too, and both count',
    payments: [sale, sale],
    asked: [paidByPhone],
    wrong: ['WRONG GOODS'],
  },
  { why: 'paid by phone too, to be given back', payments: [sale, twice], asked: [paidByPhone] },
  { why: 'only to be given back', payments: [twice], wrong: ['WRONG GOODS', 'NOT PAID TWICE'] },
  {
    why: 'a cent less',
    payments: [{ ...sale, amount: 1999 }],
    wrong: ['MONEY LOST', 'WRONG LINES', 'WRONG RECEIPT'],
  },
  {
    why: 'a receipt with a tax that is in no price',
    payments: [{ ...sale, receipt: `${receipt}[L]Tax (Inclusive):  $2.50\n` }],
    wrong: ['WRONG RECEIPT'],
  },
  { why: 'given away', payments: [{ ...sale, method: 'complimentary' }], guest: { taken: 0 } },
  { why: 'given away, and counted', payments: [sale], received: 0, wrong: ['WRONG REPORT'] },
  { why: 'stock that nobody sold', payments: [sale], gone: 3, wrong: ['WRONG STOCK'] },
  { why: 'gone without paying', payments: [], guest: { sold: 0, taken: 0 } },
  {
    why: 'paid by phone after going away',
    payments: [sale],
    guest: { sold: 0, taken: 0, mayBeSold: [[2]] },
    asked: [paidByPhone],
  },
])('$why', ({ payments, guest: more, asked = [], wrong = [], ...books }) => {
  const counted = payments.filter(({ status }) => status === 'completed')
  const money = counted.reduce((sum, one) => sum + (one.method === 'complimentary' ? 0 : one.amount), 0)
  const { gone = 2 * counted.length, received = money } = books
  const found = audit(
    { payments, received, goneFromStock: { shop: { Chips: gone } } },
    [{ ...guest, ...more }],
    asked,
  )
  expect(found.map((text) => text.split(':')[0])).toEqual(wrong)
})
