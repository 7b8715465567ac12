import { queryKeys } from '@/services/platform/query-keys'

import { statusFieldsOf, updateStatusInList, updateTicketInList, upsertTicketInList } from './list-patches'
import { type CreatedTicket, toCreatedTicket, toUpdatedTicket } from './optimistic'

const { tickets } = queryKeys
const NOON = '2025-03-01T12:00:00.000Z'
const soda = {
  item_id: 'soda',
  variation_id: 'large',
  name: 'Soda',
  variationInfo: { name: 'Large' },
  quantity: 1,
}

const aTicket = (over: Partial<CreatedTicket> = {}) =>
  toCreatedTicket(
    {
      ticketId: 'a',
      userId: 'owner',
      ticketName: 'Table 4',
      totalAmount: 5,
      createdAt: NOON,
      items: [soda],
      ...over,
    },
    'market',
  )

const period = (from: string | null, to: string | null) => [
  ...tickets.byStatus('active', 'market'),
  from,
  to,
  'owner',
]

test.each([
  { why: 'its status and location', key: period(null, null), isListed: true },
  { why: 'no filter', key: tickets.list(), isListed: true },
  { why: 'another status', key: tickets.byStatus('completed', 'market'), isListed: false },
  { why: 'another location', key: tickets.byStatus('active', 'harbour'), isListed: false },
  { why: 'a period that begins with it', key: period(NOON, null), isListed: true },
  { why: 'a period that ends with it', key: period(null, NOON), isListed: false },
  { why: 'a later period', key: tickets.withTeamInfo({ dateFrom: '2025-03-02T00:00:00Z' }), isListed: false },
  { why: 'a search for its line', key: [...tickets.search(' LARGE ', 'market'), 'owner'], isListed: true },
  { why: 'a search for something else', key: tickets.withTeamInfo({ searchQuery: 'tea' }), isListed: false },
])('a new ticket in a list with $why: $isListed', ({ key, isListed }) => {
  const older = aTicket({ ticketId: 'older', createdAt: '2025-03-01T11:00:00.000Z' })
  const ids = upsertTicketInList([older], key, aTicket()).map(({ id }) => id)
  expect(ids).toEqual(isListed ? ['a', 'older'] : ['older'])
})

test('an update adds the ticket to no list, and takes it from one that it no longer matches', () => {
  const list = [aTicket()]
  const moved = () => aTicket({ locationId: 'harbour' })
  expect(updateTicketInList(list, tickets.list(), 'other', moved)).toBe(list)
  expect(updateTicketInList(list, period(null, null), 'a', moved)).toEqual([])
})

test('an updated line keeps what the update does not say, from the line of its own id first', () => {
  const iced = { ...soda, id: 'iced', modifiers: [{ name: 'Ice' }], status: 'completed', departmentId: 'bar' }
  const entry = aTicket({ ticketCode: 'MAR1', items: [{ ...soda, id: 'plain', is_new: true }, iced] })
  const bare = { item_id: 'soda', variation_id: 'large', quantity: 3 }
  const items = [{ ...bare, id: 'iced' }, bare, { quantity: 1 }]
  expect(toUpdatedTicket(entry, { ticketId: 'a', totalAmount: 9, items })).toMatchObject({
    ticket_code: 'MAR1',
    total_amount: 9,
    itemCount: 3,
    items: [
      {
        item_name: 'Soda (Large)',
        quantity: 3,
        status: 'completed',
        modifiers: iced.modifiers,
        departmentId: 'bar',
      },
      { id: 'plain', status: 'pending', is_new: true },
      { id: expect.stringMatching(/^temp-/), item_name: 'Item' },
    ],
  })
})

test.each([
  { status: 'completed', key: tickets.byStatus('active'), left: [] },
  {
    status: 'completed',
    key: tickets.byAssignee('ada'),
    left: [{ status: 'completed', completed_at: NOON }],
  },
  { status: 'active', key: tickets.byStatus('active'), left: [{ status: 'active', completed_at: null }] },
  { status: 'void', key: tickets.byStatus('void'), left: [] },
  { status: 'voided', key: tickets.list(), left: [] },
] as const)('a ticket that becomes $status in $key', ({ status, key, left }) => {
  const list = [aTicket({ completedAt: 'earlier' })]
  expect(updateStatusInList(list, key, ['a'], statusFieldsOf(status, NOON))).toMatchObject(left)
})
