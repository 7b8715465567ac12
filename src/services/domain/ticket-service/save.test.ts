import { changeElsewhere, loseNextAnswer, readBackendTicket, setUpTicketShop } from '@test/ticket-shop'

import { randomUUID } from 'node:crypto'

import { failNext, goOffline } from '@test/owner-session'
import { until } from '@test/until'

import { appEvents } from '@/services/platform/events'
import { supabase } from '@/services/platform/supabase'
import { useTicketActionPolicyStore } from '@/store/useTicketActionPolicyStore'

import { ticketService } from './index'

const { shop, aLine, anInput, openTicket, list, listIds } = setUpTicketShop()

test('a ticket saved offline waits to be sent, and asks for that', async () => {
  const requested = jest.fn()
  const stop = appEvents.on('ticket_sync_requested', requested)
  goOffline()
  await ticketService.saveTicketLocalFirst(anInput({ items: [aLine({ status: 'completed' })] }))
  stop()
  expect(requested).toHaveBeenCalledTimes(1)
  expect(await list()).toMatchObject([
    { sync_status: 'pending', itemCount: 1, items: [{ item_name: 'Soda (Regular)', status: 'pending' }] },
  ])
})

test('a save that the device cannot keep fails, and leaves the ticket whole', async () => {
  const input = anInput()
  await ticketService.saveTicketLocalFirst(input)
  const broken = { ...input, ticketName: 'Bar', items: [aLine({ quantity: null as never })] }
  await expect(ticketService.updateTicketLocalFirst(broken)).rejects.toMatchObject({
    message: expect.stringContaining('NOT NULL'),
  })
  expect(await ticketService.getOfflineTicketById(input.id)).toMatchObject({
    ticket_name: 'Table 4',
    itemCount: 1,
  })
})

test('the copy gives way to an online save only once the backend has taken that', async () => {
  const input = anInput()
  await ticketService.saveTicketLocalFirst(input)
  await failNext(shop.userId, 'POST', 'rpc/save_ticket_with_items')
  await expect(ticketService.saveTicketOnline(input)).rejects.toBeDefined()
  expect(await ticketService.getLocalTicketOrigin(input.id)).toBe('pending')
  await ticketService.saveTicketOnline(input)
  expect(await ticketService.getLocalTicketOrigin(input.id)).toBe('cached')
})

test.each([
  { why: 'one more', change: { quantity: 3, totalPrice: 3000 }, left: { quantity: 3, note: 'no nuts' } },
  { why: 'a note of its own', change: { note: 'hot' }, left: { quantity: 2, note: 'no nuts, hot' } },
])('offline, $why leaves what others noted on the line since it was loaded', async ({ change, left }) => {
  const line = aLine({ id: randomUUID() })
  const input = await openTicket({ items: [line] })
  await supabase.from('saved_order_items').update({ note: 'no nuts' }).eq('id', line.id!).throwOnError()
  await list()
  goOffline()
  const loaded = { fields: {}, items: [line] }
  await ticketService.updateTicketLocalFirst({ ...input, loaded, items: [{ ...line, ...change }] })
  expect(await list()).toMatchObject([{ items: [left] }])
})

test('a save that is repeated after a lost answer is one ticket, at hand when the network ends', async () => {
  const input = anInput({ items: [aLine({ id: randomUUID() })] })
  loseNextAnswer()
  await expect(ticketService.saveTicketOnline(input)).rejects.toBeDefined()
  await ticketService.saveTicketOnline(input)
  expect((await readBackendTicket(input.id)).items).toHaveLength(1)
  goOffline()
  expect(await list()).toMatchObject([{ id: input.id, items: [{ item_name: 'Soda (Regular)' }] }])
})

test('over a slow line nobody waits for a new order to arrive, and it is sent once', async () => {
  const input = anInput()
  const { fetch } = globalThis
  const sent = jest.spyOn(globalThis, 'fetch')
  let goOn = () => {}
  const line = new Promise<void>((resolve) => (goOn = resolve))
  sent.mockImplementation(async (...request) => {
    await line
    return fetch(...request)
  })
  expect(await ticketService.storeTicket(input)).toBeNull()
  expect(await ticketService.hasPendingLocalTicket(input.id)).toBe(true)
  goOn()
  await until(async () => !(await ticketService.hasPendingLocalTicket(input.id)))
  expect(sent.mock.calls.filter(([address]) => String(address).includes('/rpc/save_'))).toHaveLength(1)
  expect((await readBackendTicket(input.id)).items).toHaveLength(1)
})

test.each(['completed', 'voided'] as const)(
  'a ticket that is %s is not reopened by an update',
  async (status) => {
    const input = await openTicket()
    await changeElsewhere(input.id, { status })
    const refusal = { message: `Ticket is already ${status} and cannot be reopened` }
    await expect(ticketService.updateTicketOnline(input)).rejects.toMatchObject(refusal)
    await list(status)
    await expect(ticketService.updateTicketLocalFirst(input)).rejects.toMatchObject(refusal)
    expect(await listIds()).toEqual([])
  },
)

describe('a billed ticket', () => {
  const withOption = (option_id: string) => [aLine({ modifiers: [{ option_id, quantity: 1 }] })]

  async function openBilled() {
    const input = await openTicket({ ticketCode: 'ABC123', items: withOption('ice') })
    await changeElsewhere(input.id, { bill_print_count: 2 })
    await list()
    return input
  }

  test.each([
    { why: 'more units', items: () => [aLine({ quantity: 3 })] },
    { why: 'another option', items: () => withOption('lemon') },
  ])('takes $why only with an approval', async ({ items }) => {
    const changed = { ...(await openBilled()), items: items() }
    await expect(ticketService.updateTicketLocalFirst(changed)).rejects.toThrow(
      'Owner or manager authorization is required to add items after a bill print.',
    )
    expect(await ticketService.hasPendingLocalTicket(changed.id)).toBe(false)
    await ticketService.updateTicketLocalFirst({ ...changed, actionAuthorizationId: 'event' })
    expect(await ticketService.hasPendingLocalTicket(changed.id)).toBe(true)
  })

  test('takes any change where the policy asks for none', async () => {
    const input = await openBilled()
    const before = useTicketActionPolicyStore.getState()
    useTicketActionPolicyStore.setState({ policy: { ...before.policy, requireAddItemsOverride: false } })
    const updating = ticketService.updateTicketLocalFirst({ ...input, items: [aLine(), aLine()] })
    await expect(updating.finally(() => useTicketActionPolicyStore.setState(before))).resolves.toBe(input.id)
  })

  test('can be renamed, and keeps its code and its count of bills through every write', async () => {
    const input = await openBilled()
    await ticketService.updateTicketLocalFirst({ ...input, ticketName: 'Bar', ticketCode: null })
    const unchanged = { ticket_code: 'ABC123', bill_print_count: 2, sync_status: 'pending' }
    expect(await list()).toMatchObject([{ ...unchanged, ticket_name: 'Bar' }])
    await ticketService.saveTicketLocalFirst(input)
    expect(await list()).toMatchObject([unchanged])
  })
})
