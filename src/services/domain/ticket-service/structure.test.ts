import { changeElsewhere, loseNextAnswer, readBackendTicket, setUpTicketShop } from '@test/ticket-shop'

import { randomUUID } from 'node:crypto'

import { goOffline } from '@test/owner-session'

import { safeExecuteQuery } from '@/services/platform/database/engine'

import { ticketService } from './index'

const { shop, aLine, openTicket, list, listIds } = setUpTicketShop()
const options = (...ids: string[]) => ids.map((option_id) => ({ option_id }))

// The same expectations on both sides: the device must come to what the backend comes to.
describe.each([
  { where: 'online', connect: () => undefined },
  { where: 'offline', connect: goOffline },
])('$where', ({ connect }) => {
  test('a merge joins equal lines, keeps the discount and voids the source', async () => {
    const served = aLine({ note: 'served', status: 'completed' })
    const items = [aLine({ modifiers: options('a', 'b'), totalPrice: 0.1 }), served]
    const target = await openTicket({ items, discountAmount: 500, ticketCode: 'ABC123' })
    const source = await openTicket({
      items: [aLine({ modifiers: options('b', 'a'), totalPrice: 0.2 }), aLine(), aLine()],
    })
    connect()
    const merged = await ticketService.mergeTickets({ targetId: target.id, sourceId: source.id })
    expect(merged.source).toMatchObject({
      ticket: { status: 'voided', total_amount: 0, void_reason_note: 'Merged into ticket ABC123' },
      items: [],
    })
    expect(await listIds()).toEqual([target.id])
    expect(await ticketService.getOfflineTicketById(target.id)).toMatchObject({
      total_amount: 5500.3,
      items: [
        { quantity: 4, total_price: 0.3, is_new: true },
        { quantity: 2, status: 'completed', is_new: false },
        { quantity: 4, total_price: 4000, is_new: true, item_name: 'Soda (Regular)' },
      ],
    })
  })

  test.each([
    { total: 10, quantity: 3, discount: 1, owed: 3.33, taken: 0, left: 5.67 },
    { total: 0.05, quantity: 2, discount: 0, owed: 0.03, taken: 0, left: 0.03 },
    { total: 2.01, quantity: 2, discount: 0, owed: 1.01, taken: 0, left: 1.01 },
    // Only 1000 stay on the ticket: of the discount of 1500, the other 500 move along.
    { total: 2000, quantity: 2, discount: 1500, owed: 500, taken: 500, left: 0 },
  ])('1 of $quantity for $total less $discount is split off for $owed', async (row) => {
    const line = aLine({ quantity: row.quantity, totalPrice: row.total })
    const { id: ticketId } = await openTicket({ items: [line], discountAmount: row.discount, notes: 'VIP' })
    connect()
    const newTicketId = randomUUID()
    await ticketService.splitTicket({ ticketId, newTicketId, moves: [{ ...line, quantity: 1 }] })
    expect(await ticketService.getOfflineTicketById(ticketId)).toMatchObject({
      total_amount: row.left,
      discount_amount: row.discount - row.taken,
    })
    expect(await ticketService.getOfflineTicketById(newTicketId)).toMatchObject({
      total_amount: row.owed,
      discount_amount: row.taken,
      notes: null,
      location_id: shop.locationId,
      ticket_code: (shop.locationId.slice(0, 3) + newTicketId.replace(/-/g, '')).toUpperCase(),
      items: [{ quantity: 1, item_name: 'Soda (Regular)' }],
    })
  })

  test.each([
    { paid: [0], free: [], refusal: 'At least one item quantity must be moved' },
    { paid: [], free: [1], refusal: 'At least one item quantity must be moved' },
    { paid: [1, 2], free: [], refusal: 'Cannot move more quantity than exists on the ticket' },
    { paid: [2, 1], free: [], refusal: 'Split move references a missing ticket item' },
    { paid: [2], free: [2], refusal: 'Split must leave at least one item on the original ticket' },
  ])('a split of $paid and $free is refused, and writes nothing', async ({ paid, free, refusal }) => {
    const items = [aLine({ id: randomUUID() }), aLine({ id: randomUUID(), totalPrice: 0 })]
    const { id: ticketId } = await openTicket({ items })
    connect()
    const moves = [paid, free].flatMap((some, at) =>
      some.map((quantity) => ({ id: items[at]!.id, quantity })),
    )
    const splitting = ticketService.splitTicket({ ticketId, newTicketId: randomUUID(), moves })
    await expect(splitting).rejects.toMatchObject({ message: refusal })
    expect(await ticketService.hasPendingLocalTicket(ticketId)).toBe(false)
  })

  test('only two open tickets of one location are merged', async () => {
    const [{ id: targetId }, paid] = [await openTicket(), await openTicket({ status: 'completed' })]
    const away = await openTicket({ locationId: randomUUID() })
    connect()
    const refusalOf = (sourceId: string) =>
      ticketService.mergeTickets({ targetId, sourceId }).catch((error) => error.message)
    expect(await refusalOf(targetId)).toBe('Cannot merge a ticket into itself')
    expect(await refusalOf(paid.id)).toBe('Only active tickets can be merged')
    expect(await refusalOf(away.id)).toBe('Tickets must belong to the same business and location')
  })

  test('a split and a merge that are tried again are made once', async () => {
    const [{ id }, other] = [await openTicket({ items: [aLine({ quantity: 4 })] }), await openTicket()]
    connect()
    const split = { ticketId: id, newTicketId: randomUUID(), moves: [aLine({ quantity: 1 })] }
    const merge = { targetId: id, sourceId: other.id }
    for (const action of [() => ticketService.splitTicket(split), () => ticketService.mergeTickets(merge)]) {
      if (await ticketService.isOnline()) loseNextAnswer()
      await action().catch(() => undefined)
      await action()
    }
    expect(await list()).toMatchObject([{ items: [{ quantity: 1 }] }, { id, items: [{ quantity: 5 }] }])
  })
})

test('what was split off without an answer is the same line here and on the backend', async () => {
  const { id: ticketId } = await openTicket()
  const newTicketId = randomUUID()
  loseNextAnswer()
  const split = { ticketId, newTicketId, moves: [aLine({ quantity: 1 })] }
  const { newTicket } = await ticketService.splitTicket(split)
  expect(await ticketService.hasPendingLocalTicket(newTicketId)).toBe(true)
  expect((await readBackendTicket(newTicketId)).items).toMatchObject([{ id: newTicket.items[0]!.id }])
})

test('tickets of which this device has no copies are split and merged on the backend', async () => {
  const [{ id }, { id: sourceId }] = [
    await openTicket({ items: [aLine({ quantity: 4 })] }),
    await openTicket(),
  ]
  const tables = ['saved_orders', 'saved_order_items', 'cached_saved_orders', 'cached_saved_order_items']
  for (const table of tables) await safeExecuteQuery(`DELETE FROM ${table}`)
  await ticketService.mergeTickets({ targetId: id, sourceId })
  for (const table of tables) await safeExecuteQuery(`DELETE FROM ${table}`)
  const moves = [{ ...(await readBackendTicket(id)).items[0]!, quantity: 1 }]
  const { newTicket } = await ticketService.splitTicket({ ticketId: id, newTicketId: randomUUID(), moves })
  expect(newTicket.items).toMatchObject([{ quantity: 1 }])
})

test('a merge needs both tickets on this device, and keeps the count of their bills', async () => {
  const [{ id }, other] = [await openTicket(), await openTicket()]
  await changeElsewhere(id, { bill_print_count: 1 })
  await list()
  goOffline()
  await expect(ticketService.mergeTickets({ targetId: id, sourceId: randomUUID() })).rejects.toThrow(
    'One or both tickets are not available offline',
  )
  const { target } = await ticketService.mergeTickets({ targetId: id, sourceId: other.id })
  expect(target.ticket.bill_print_count).toBe(1)
})
