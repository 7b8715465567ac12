import { aTicket } from '@test/tickets'

import type { TicketWithItems } from '@/types/ticket'

import { canAccessTicket, getPage, getPeriodRange, listMergeCandidates } from './rules'

const ticket = (over: object) => aTicket({ user_id: 'owner', ...over }) as unknown as TicketWithItems

test.each([
  { period: 'today', from: [2025, 2, 3], to: [2025, 2, 4] },
  { period: 'yesterday', from: [2025, 2, 2], to: [2025, 2, 3] },
  { period: 'weekly', from: [2025, 1, 25], to: [2025, 2, 4] },
  { period: 'monthly', from: [2025, 1, 2], to: [2025, 2, 4] },
] as const)('$period runs from one local midnight to another', ({ period, from, to }) => {
  const midnight = ([year, month, day]: readonly [number, number, number]) =>
    new Date(year, month, day).toISOString()
  const evening = new Date(2025, 2, 3, 23, 59).getTime()
  expect(getPeriodRange(period, evening)).toEqual({ dateFrom: midnight(from), dateTo: midnight(to) })
})

test.each([
  { why: 'all of the business', seesAll: true, over: {}, may: true },
  { why: 'never of another business', seesAll: true, over: { user_id: 'other' }, may: false },
  { why: 'their own', memberId: 'ada', over: { created_by: 'ada' }, may: true },
  { why: 'one handed to them', memberId: 'ada', over: { created_by: 'ben', assigned_to: 'ada' }, may: true },
  { why: "not a colleague's", memberId: 'ada', over: { created_by: 'ben' }, may: false },
  { why: 'none while nobody is clocked in', over: {}, may: false },
])('an operator sees $why', ({ seesAll = false, memberId, over, may }) => {
  expect(canAccessTicket(ticket(over), { ownerId: 'owner', memberId, seesAll })).toBe(may)
})

test('only other open tickets of this place and this operator can be merged in', () => {
  const tickets = [
    { id: 'target' },
    { id: 'fits' },
    { id: 'placeless', location_id: null },
    { id: 'elsewhere', location_id: 'there' },
    { id: 'online', ticket_source: 'online' },
    { id: 'paid', status: 'completed' },
    { id: 'hidden', created_by: 'ben' },
  ].map((over) => ticket({ location_id: 'here', created_by: 'ada', ...over }))
  const candidates = listMergeCandidates(tickets[0]!, tickets, { memberId: 'ada', seesAll: false })
  expect(candidates.map(({ id }) => id)).toEqual(['fits', 'placeless'])
})

test.each([
  { count: 0, wanted: 1, totalPages: 1, currentPage: 1, shown: 0 },
  { count: 12, wanted: 2, totalPages: 1, currentPage: 1, shown: 12 },
  { count: 13, wanted: 5, totalPages: 2, currentPage: 2, shown: 1 },
])('page $wanted of $count tickets', ({ count, wanted, shown, ...expected }) => {
  const { entries, ...page } = getPage(Array.from({ length: count }), wanted)
  expect([page, entries.length]).toEqual([expected, shown])
})
