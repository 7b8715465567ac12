/*
 * Checks `audit` with a table of small evenings. `auditRow` turns what was done into deeds,
 * charges and payments, and what is left into tickets, and keeps only the class of each finding.
 * Payments and tickets are built so that their sums agree with their lines, and no stock is given,
 * so the rows are about counts of units.
 */
import { audit, type Books } from './audit'
import type { Deed } from './ledger'
import { createNotebook } from './notebook'

// One dish, at 1000. From and until are steps: two waiters whose steps overlap could not know of each other.

type Happened = Partial<Deed> & Pick<Deed, 'what' | 'count'>

const orders = (count: number, more?: Partial<Deed>): Happened => ({ what: 'ordered', count, ...more })
/**
 * Of 3 units, one taken off in steps 1 to 3 and one in steps 2 to 4 may be the same, so 2 may be
 * left. If the second is taken off in step 4 alone, it is another unit, and 2 left are one too
 * many.
 */
const takesOff = (count: number, by: string, from: number, until: number): Happened => ({
  what: 'taken off',
  count,
  by,
  from,
  until,
})
/**
 * The count is what the waiter saw on the ticket. If 3 units end up voided and the count is 2, one
 * was voided unseen.
 */
const voids = (count: number): Happened => ({ what: 'voided', count, from: 5, until: 5 })
/**
 * A payment with the status `Paid Twice` was given back and does not count as paid. Its units that
 * were never saved still have to be on a ticket: with 2 ordered and 1 of these, up to 3 may be
 * there.
 */
const pays = (count: number, by = 'Ann', status = 'completed', neverSaved = 0) => ({
  what: 'paid' as const,
  count,
  by,
  status,
  neverSaved,
})

type Row = {
  why: string
  done: (Happened | ReturnType<typeof pays>)[]
  /** Units on tickets, by status. */
  left: { status: string; count: number }[]
  /**
   * The classes in the order in which `audit` finds them. Left out, nothing may be wrong.
   */
  wrong?: string[]
}

const open = (count: number) => ({ status: 'active', count })
const completed = (count: number) => ({ status: 'completed', count })
const voided = (count: number) => ({ status: 'voided', count })

function auditRow({ done, left }: Row): string[] {
  const notebook = createNotebook()
  const books: Books = { tickets: [], payments: [], goneFromStock: {} }
  for (const [index, deed] of done.entries()) {
    const { by = 'Ann', count } = deed
    // The defaults stand before the deed, so that whatever it says itself wins. A payment is
    // entered here as a deed too, and below as a charge.
    notebook.deeds.push({ kind: 'Chips', ticketId: 'one', by, isSure: true, from: 5, until: 5, ...deed })
    // Only what `pays` makes has a status. Other deeds leave no charge and no payment.
    if (!('status' in deed)) continue
    // The place in the row links the charge in the notebook to the payment in the books, and keeps
    // two payments apart.
    const clientTxnId = String(index)
    // Without unsaved units the record is empty and not `{ Chips: 0 }`, because `audit` goes by
    // the keys and would take even a zero for units.
    notebook.charges[clientTxnId] = {
      by,
      ticketId: 'one',
      units: { Chips: count },
      neverSaved: deed.neverSaved ? { Chips: deed.neverSaved } : {},
      isSure: true,
    }
    const sum = count * 1000
    books.payments.push({
      clientTxnId,
      amount: sum,
      linesTotal: sum,
      status: deed.status,
      sold: { Chips: count },
    })
  }
  // Each entry becomes a ticket of its own with one line. So two entries of 2 are 4 units, too
  // many if 2 were ordered.
  books.tickets = left.map(({ status, count }, index) => {
    const line = {
      id: `${index}`,
      dish: 'Chips',
      note: '',
      quantity: count,
      total: count * 1000,
      isServed: false,
    }
    return { id: `${index}`, name: 'Table 1', status, total: line.total, lines: [line] }
  })
  // The class ends at the first colon: `LOST: 3 Chips. It is …` becomes `LOST`.
  return audit(books, notebook).map((wrong) => wrong.split(':')[0]!)
}

// The rows for payments differ in where the units are. With 2 paid and 2 still open, none is
// completed, so 2 - 0 = 2 are unclosed and all of them are found open: `PAID, STILL OPEN`. With 4
// paid and 2 completed, 2 are unclosed as well, but none is open, so they were `PAID TOO OFTEN`.
test.each<Row>([
  { why: 'a round is where it was saved', done: [orders(2)], left: [open(2)] },
  { why: 'a round is gone', done: [orders(2), orders(3)], left: [open(2)], wrong: ['LOST'] },
  { why: 'a round is there twice', done: [orders(2)], left: [open(2), open(2)], wrong: ['TOO MANY'] },
  { why: 'nobody knows of the save of a dead register', done: [orders(2, { isSure: false })], left: [] },
  { why: 'it may have been made', done: [orders(2, { isSure: false })], left: [open(2)] },
  { why: 'a moved unit is paid', done: [orders(3), pays(1)], left: [open(2), completed(1)] },
  {
    why: 'a payment has closed what nobody paid',
    done: [orders(3), pays(2)],
    left: [completed(3)],
    wrong: ['CLOSED UNPAID'],
  },
  {
    why: 'what is paid can be charged again',
    done: [orders(2), pays(2)],
    left: [open(2)],
    wrong: ['PAID, STILL OPEN'],
  },
  {
    why: 'two have paid, and both count',
    done: [orders(2), pays(2), pays(2, 'Ben')],
    left: [completed(2)],
    wrong: ['PAID TOO OFTEN'],
  },
  {
    why: 'two have paid, and one gets the money back',
    done: [orders(2), pays(2), pays(2, 'Ben', 'Paid Twice')],
    left: [completed(2)],
  },
  {
    why: 'one gets the money back, and owes what nobody else has paid',
    done: [orders(2), pays(2), pays(3, 'Ben', 'Paid Twice', 1)],
    left: [completed(2), open(1)],
  },
  {
    why: 'the only payment does not count',
    done: [orders(2), pays(2, 'Ben', 'Paid Twice')],
    left: [open(2)],
    wrong: ['NOT PAID TWICE'],
  },
  {
    why: 'two take the same unit off',
    done: [orders(3), takesOff(1, 'Ann', 1, 3), takesOff(1, 'Ben', 2, 4)],
    left: [open(2)],
  },
  {
    why: 'the second knew what the first had taken off',
    done: [orders(3), takesOff(1, 'Ann', 1, 3), takesOff(1, 'Ben', 4, 4)],
    left: [open(2)],
    wrong: ['TOO MANY'],
  },
  {
    why: 'a unit was paid before it was taken off',
    done: [orders(1), pays(1), takesOff(1, 'Ben', 4, 6)],
    left: [completed(1)],
  },
  { why: 'a void takes what the waiter saw', done: [orders(2), voids(2)], left: [voided(2)] },
  {
    why: 'a void takes a round that the waiter never saw',
    done: [orders(2), orders(1), voids(2)],
    left: [voided(3)],
    wrong: ['VOIDED UNSEEN'],
  },
  {
    why: 'a unit was taken off a ticket whose void the waiter was never told of',
    done: [orders(3), { ...voids(3), isSure: false }, takesOff(1, 'Ann', 5, 6)],
    left: [voided(3)],
  },
  { why: 'a void was lost', done: [orders(2), voids(2)], left: [open(2)], wrong: ['VOID UNDONE'] },
])('$why', (row) => {
  // The whole list is compared, so a finding that the row does not name fails it just as a missing
  // one does.
  expect(auditRow(row)).toEqual(row.wrong ?? [])
})
