/*
 * Starts several looks at once while reads of completed tickets are slowed down, and checks that
 * they share such reads and print a ticket once.
 */
import { randomUUID } from 'node:crypto'

import { signInToShop } from '@test/shop'

import type { TicketWithItems } from '@/types/ticket'

import { printReceivedRounds } from '.'

test('over a slow line no look waits for all those before it', async () => {
  await signInToShop()
  const location = randomUUID()
  const isPaidRead = (url: unknown) => /saved_orders.*completed/.test(String(url))
  const send = globalThis.fetch
  const reads = jest.spyOn(globalThis, 'fetch').mockImplementation(async (url, init) => {
    if (isPaidRead(url)) await new Promise((end) => setTimeout(end, 100))
    return send(url, init)
  })
  const printed: string[] = []
  const look = (...ids: string[]) => {
    const tickets = ids.map((id) => ({
      id,
      location_id: location,
      status: 'active',
      items: [{ id: `${id}1`, item_id: 'tea', modifiers: [], quantity: 1 }],
    }))
    return printReceivedRounds(
      tickets as unknown as TicketWithItems[],
      location,
      () => true,
      async ({ ticket }) => {
        printed.push(ticket.id)
        // The round's write is left undone here, yet the overlapping looks must not hand out the
        // same ticket again.
        return false
      },
    )
  }
  await look()
  await Promise.all([look('A'), look('A', 'B'), look('A', 'B'), look('A', 'B', 'C')])
  expect(printed).toEqual(['A', 'B', 'C'])
  // Counted over all five looks, the first included, so waiting looks do not add a slow read
  // apiece.
  expect(reads.mock.calls.filter(([url]) => isPaidRead(url))).toHaveLength(2)
})
