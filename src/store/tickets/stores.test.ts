/*
 * Tests the ticket store and two smaller stores beside it, for print guards and display settings,
 * through their public actions. The ticket store is shared by the whole module, so it is reset and
 * given the same three tickets before each test. The cases cover what is persisted, filtering,
 * immutable updates, selection, sign-out and the expiry of local ticket ids.
 */
import { persistedStoreStorage } from '@/services/platform/kv-storage'
import { resetAccountStores } from '@/store/account-stores'
import { useLocalTicketPrintGuardStore } from '@/store/useLocalTicketPrintGuardStore'
import { useTicketDisplaySettingsStore } from '@/store/useTicketDisplaySettingsStore'
import { useTicketStore } from '@/store/useTicketStore'
import type { TicketWithItems } from '@/types/ticket'

import { aTicket } from '@test/tickets'

/**
 * Each call returns the state of that moment, so a value kept in a variable does not follow later
 * changes.
 */
const store = useTicketStore.getState
/**
 * 'a' and 'b' name no status; the tests count on `aTicket` to make them active.
 */
const tickets = [
  {
    id: 'a',
    assigned_to: 'ada',
    created_at: '2025-03-01T10:00:00.000Z',
    items: [{ id: 'soup' }, { id: 'tea' }],
  },
  { id: 'b', created_by: 'ben', created_at: '2025-03-02T10:00:00.000Z', customer_name: 'Zawadi' },
  { id: 'c', status: 'completed', created_at: '2025-03-03T10:00:00.000Z' },
].map(aTicket) as unknown as TicketWithItems[]
/**
 * The ids are single letters, so one string such as 'cb' checks both content and order.
 */
const idsOf = (list: TicketWithItems[]) => list.map(({ id }) => id).join('')

beforeEach(() => {
  store().reset()
  store().setTickets(tickets)
})
// Brings back the real clock after the test that freezes `Date.now`.
afterEach(() => jest.restoreAllMocks())

test('only segment, filters and page outlast a restart; a new filter starts on page 1', async () => {
  store().setActiveKitchenStatus('completed')
  store().setTicketDetailVisible(true, tickets[0])
  store().updatePagination({ currentPage: 3, totalPages: 4 })
  // Has to come after the page is set to 3: the filter change is what brings it back to 1, while
  // the 4 total pages stay.
  store().updateFilters({ assignedTo: 'ada' })
  // `toEqual` would fail on an extra key, so this also proves that the open dialog and the tickets
  // are not stored.
  expect(JSON.parse((await persistedStoreStorage.getItem('ticket-store'))!).state).toEqual({
    activeKitchenStatus: 'completed',
    filters: { assignedTo: 'ada' },
    pagination: { currentPage: 1, totalPages: 4, totalCount: 0, pageSize: 12 },
  })
})

test.each([
  { filters: {}, shown: 'abc' },
  { filters: { status: 'active' as const }, shown: 'ab' },
  { filters: { assignedTo: 'ada' }, shown: 'a' },
  { filters: { createdBy: 'ben' }, shown: 'b' },
  { filters: { searchQuery: 'zaWA' }, shown: 'b' },
  { filters: { dateFrom: '2025-03-02T10:00:00.000Z', dateTo: '2025-03-02T10:00:00.000Z' }, shown: 'b' },
])('$filters shows $shown', ({ filters, shown }) => {
  store().updateFilters(filters)
  expect(idsOf(store().getFilteredTickets())).toBe(shown)
})

test('a change reaches the list and the map, and leaves earlier readers their values', () => {
  const before = store()
  store().updateTicketItem('unknown', 'tea', { quantity: 9 })
  // The same object, not an equal one: an unknown ticket must not cause a `set`.
  expect(store()).toBe(before)

  store().updateTicketItem('a', 'tea', { quantity: 9 })
  expect(store().getTicketById('a')?.items).toEqual([{ id: 'soup' }, { id: 'tea', quantity: 9 }])
  expect(store().tickets[0]).toBe(store().getTicketById('a'))
  // The state read before the change still shows the tea without a quantity.
  expect(before.ticketsById.get('a')?.items[1]).toEqual({ id: 'tea' })
})

test('the selection keeps its order, skips what has gone, and ends with a change of mode', () => {
  // The second b takes it out and the third puts it back at the end, which leaves c, a, b. Without
  // the removed 'a' that reads 'cb'.
  for (const id of 'cbabb') store().toggleTicketSelection(id)
  store().removeTicket('a')
  expect(idsOf(store().getSelectedTickets())).toBe('cb')
  store().setBulkActionMode(true)
  expect(store().getSelectedTickets()).toEqual([])
})

test("a sign-out takes the tickets and leaves the device's settings", () => {
  // The second 'bar' switches the first one off, so only 'grill' remains.
  for (const id of ['bar', 'grill', 'bar'])
    useTicketDisplaySettingsStore.getState().toggleDepartmentFilter(id)
  resetAccountStores()
  expect(store().tickets).toEqual([])
  expect(useTicketDisplaySettingsStore.getState().departmentFilterIds).toEqual(['grill'])
})

test("a ticket is this register's own for two minutes, or until it is consumed", () => {
  const { addLocalTicketId, consumeLocalTicketId, isLocalTicketId, prune } =
    useLocalTicketPrintGuardStore.getState()
  const clock = jest.spyOn(Date, 'now').mockReturnValue(0)
  for (const id of 'ab') addLocalTicketId(id)
  consumeLocalTicketId('b')
  // Exactly two minutes still count, so `prune` must keep 'a' here; one millisecond later it has
  // expired.
  clock.mockReturnValue(120_000)
  prune()
  expect(['a', 'b'].map(isLocalTicketId)).toEqual([true, false])

  clock.mockReturnValue(120_001)
  // Asked before `prune` runs, so the answer must not depend on that call having been made.
  expect(isLocalTicketId('a')).toBe(false)
  prune()
  expect(useLocalTicketPrintGuardStore.getState().localTicketMap).toEqual({})
})
