import {
  clearTicketCompletionPending,
  filterOutPendingCompletionTickets,
  isTicketCompletionPending,
  markTicketCompletionPending,
} from './completion-pending'

test('a ticket is out of the lists only while it is being paid', () => {
  const tickets = [{ id: 'a' }, { id: 'b' }]
  markTicketCompletionPending('')
  markTicketCompletionPending('a')
  expect(['a', 'b', ''].map(isTicketCompletionPending)).toEqual([true, false, false])
  expect(filterOutPendingCompletionTickets(tickets)).toEqual([{ id: 'b' }])
  expect(filterOutPendingCompletionTickets(undefined)).toBeUndefined()

  clearTicketCompletionPending('a')
  expect(filterOutPendingCompletionTickets(tickets)).toBe(tickets)
})
