import type { TicketLine, TicketWithItems } from '@/types/ticket'

import { findRounds, type KnownLine, toKnownLines } from './find-rounds'

const aLine = (id: string, quantity: number, what: string, origin_id?: string): TicketLine =>
  ({ id, item_id: what, variation_id: null, note: null, modifiers: [], quantity, origin_id }) as never

const aTicket = (id: string, items: TicketLine[], more: object = {}): TicketWithItems =>
  ({ id, ticket_code: `code ${id}`, status: 'active', items, ...more }) as never

const paid = { status: 'completed' }
const mergedInto = (id: string) => ({
  status: 'voided',
  void_reason_code: 'merged',
  void_reason_note: `Merged into ticket code ${id}`,
})

const before = [
  aTicket('A', [aLine('a1', 3, 'pilau'), aLine('a2', 1, 'chips')]),
  aTicket('B', [aLine('b1', 1, 'pilau')]),
  aTicket('D', [aLine('d1', 1, 'pilau', 'a1'), aLine('d2', 1, 'cola')]),
  aTicket('E', [aLine('e1', 2, 'spicy pilau', 'a1')]),
]

function knownBefore() {
  const lines: KnownLine[] = before.flatMap((ticket) => [
    { id: ticket.id, ticketId: ticket.id, what: '', quantity: 0, isOpen: false },
    ...toKnownLines(ticket),
  ])
  return new Map(lines.map((line) => [line.id, line]))
}

test.each<{ why: string; open: TicketWithItems[]; closed?: TicketWithItems[]; asked: string[] }>([
  {
    why: 'a part that was split off stands beside a new dish',
    open: [
      aTicket('A', [aLine('a1', 2, 'pilau'), aLine('a2', 1, 'chips')]),
      aTicket('C', [aLine('c1', 1, 'pilau', 'a1'), aLine('c2', 1, 'cola')]),
      before[1]!,
    ],
    asked: ['C: 1 cola'],
  },
  {
    why: 'a part that was split off has got a note',
    open: [
      aTicket('A', [aLine('a1', 2, 'pilau'), aLine('a2', 1, 'chips')]),
      aTicket('C', [aLine('c1', 1, 'spicy pilau', 'a1')]),
      before[1]!,
    ],
    asked: [],
  },
  {
    why: 'a part that was split off has got a note, and another part is split off it',
    open: [
      aTicket('A', [aLine('a1', 3, 'pilau'), aLine('a2', 1, 'chips')]),
      aTicket('E', [aLine('e1', 1, 'spicy pilau', 'a1')]),
      aTicket('F', [aLine('f1', 1, 'spicy pilau', 'a1')]),
    ],
    asked: [],
  },
  {
    why: 'a line of its own comes beside one more of the same',
    open: [aTicket('A', [aLine('a0', 1, 'pilau'), aLine('a1', 4, 'pilau'), aLine('a2', 1, 'chips')])],
    asked: ['A: 1 pilau', 'A: 1 pilau'],
  },
  {
    why: 'one table takes off what another orders',
    open: [
      aTicket('A', [aLine('a1', 3, 'pilau')]),
      aTicket('C', [aLine('c1', 1, 'chips')]),
      aTicket('B', [aLine('b1', 1, 'pilau')]),
    ],
    asked: ['C: 1 chips'],
  },
  {
    why: 'two tickets were merged, less one dish, and another table orders the same',
    open: [
      aTicket('B', [aLine('b1', 4, 'pilau')]),
      aTicket('C', [aLine('c1', 3, 'pilau'), aLine('c2', 1, 'chips')]),
    ],
    closed: [aTicket('A', [], mergedInto('B'))],
    asked: ['C: 3 pilau', 'C: 1 chips'],
  },
  {
    why: 'one was added to a line of which the others were paid: it keeps the id',
    open: [aTicket('C', [aLine('a1', 1, 'pilau')]), before[1]!],
    closed: [aTicket('A', [aLine('x1', 3, 'pilau'), aLine('a2', 1, 'chips')], paid)],
    asked: ['C: 1 pilau'],
  },
  {
    why: 'a round was added and paid at once',
    open: [before[1]!],
    closed: [aTicket('A', [aLine('a1', 4, 'pilau'), aLine('a2', 1, 'chips'), aLine('a3', 2, 'cola')], paid)],
    asked: ['A: 1 pilau', 'A: 2 cola'],
  },
  {
    why: 'a round was added to a ticket that was voided at once',
    open: [before[1]!],
    closed: [aTicket('A', [aLine('a1', 4, 'pilau'), aLine('a2', 1, 'chips')], { status: 'voided' })],
    asked: [],
  },
  {
    why: 'one more of a part that was split off a ticket that is paid by now',
    open: [aTicket('C', [aLine('c1', 2, 'pilau', 'a1')]), before[1]!],
    closed: [aTicket('A', [aLine('a1', 2, 'pilau'), aLine('a2', 1, 'chips')], paid)],
    asked: ['C: 1 pilau'],
  },
  {
    why: 'a part that was split off earlier is paid with the ticket that it came from',
    open: [before[1]!, aTicket('D', [aLine('d2', 1, 'cola')])],
    closed: [aTicket('A', [aLine('a1', 4, 'pilau'), aLine('a2', 1, 'chips')], paid)],
    asked: [],
  },
  {
    why: 'a part that was split off earlier is taken off, and the ticket that it came from orders one more',
    open: [
      aTicket('A', [aLine('a1', 4, 'pilau'), aLine('a2', 1, 'chips')]),
      aTicket('D', [aLine('d2', 1, 'cola')]),
    ],
    asked: ['A: 1 pilau'],
  },
])('the kitchen is asked for what it does not know of: $why', ({ open, closed = [], asked }) => {
  const { rounds } = findRounds(knownBefore(), open, closed)
  expect(
    rounds.flatMap(({ ticket, lines: added }) =>
      added.map((line) => `${ticket.id}: ${line.quantity} ${line.item_id}`),
    ),
  ).toEqual(asked)
})

const noted = (line: TicketLine): TicketLine => ({ ...line, note: 'no peanuts' })

test.each<{ why: string; open: TicketWithItems[]; closed?: TicketWithItems[]; told: string[] }>([
  {
    why: 'its ticket is merged',
    open: [aTicket('B', [aLine('b1', 1, 'pilau'), noted(aLine('a1', 2, 'pilau')), aLine('a2', 1, 'chips')])],
    closed: [aTicket('A', [], mergedInto('B'))],
    told: ['B: 2 pilau, no peanuts', 'B: 1 pilau less'],
  },
  {
    why: 'it is the last of a ticket that is merged',
    open: [aTicket('B', [aLine('b1', 1, 'pilau'), aLine('a1', 3, 'pilau')])],
    closed: [aTicket('A', [], mergedInto('B'))],
    told: ['B: 1 chips less'],
  },
  {
    why: 'it is split off',
    open: [
      aTicket('A', [aLine('a1', 2, 'pilau'), aLine('a2', 1, 'chips')]),
      aTicket('C', [noted(aLine('c1', 1, 'pilau', 'a1'))]),
    ],
    told: ['C: 1 pilau, no peanuts'],
  },
  {
    why: 'its ticket is voided',
    open: [before[1]!],
    closed: [aTicket('A', [aLine('a1', 3, 'pilau'), aLine('a2', 1, 'chips')], { status: 'voided' })],
    told: ['A: 3 pilau less', 'A: 1 chips less'],
  },
])(
  'a dish that is changed between two looks is told where it is by then: $why',
  ({ open, closed = [], told }) => {
    const { rounds, changes } = findRounds(knownBefore(), open, closed)
    expect(rounds).toEqual([])
    expect(
      changes.map(({ ticket, before: { line }, now, quantity }) =>
        [`${ticket.id}: ${quantity} ${line?.item_id}`, now ? `, ${now.note}` : ' less'].join(''),
      ),
    ).toEqual(told)
  },
)
