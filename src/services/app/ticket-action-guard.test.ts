/*
 * Follows ticket actions from the request for permission to the events kept on the device and in
 * the backend. Every test gets a new shop, a manager and a policy under which reprinting a bill
 * and adding items to a billed ticket need a PIN, while printing a ticket does not. `id` is at
 * first only an id, so a test that needs a stored ticket saves it before asking. Going offline
 * moves the decision to the device, and a later sync has to bring both sides to the same count.
 */
import { failNext, goOffline, goOnline } from '@test/owner-session'
import { hire, type Shop, signInToShop } from '@test/shop'
import { loseNextAnswer } from '@test/ticket-shop'

import { teamService } from '@/services/domain/team-service'
import { ticketService } from '@/services/domain/ticket-service'
import {
  persistTicketActionPolicyCache,
  type TicketAction,
} from '@/services/domain/ticket-service/action-policy'
import { executeSelectQuery, safeExecuteQuery } from '@/services/platform/database/engine'
import { randomUUID } from '@/services/platform/device/random'
import { ticketSyncService } from '@/services/sync/ticket-sync-service'
import { useTicketActionPolicyStore } from '@/store/useTicketActionPolicyStore'
import type { TeamMember } from '@/types/team'

import {
  authorizeTicketAction,
  consumeAddItemsAuthorization,
  getPendingAddItemsAuthorization,
  markTicketActionResult,
  TicketActionOverrideRequiredError,
  type TicketActionRequest,
} from './ticket-action-guard'

let shop: Shop
let manager: TeamMember
let id: string

/**
 * `over` is spread last, so a test can add a PIN or replace the ticket or the location.
 */
const ask = (action: TicketAction, over: Partial<TicketActionRequest> = {}) =>
  authorizeTicketAction({ ticket: { id }, action, locationId: shop.locationId, ...over })

/**
 * A function rather than a constant, because `id` and `shop` are set anew before each test.
 */
const aSave = () => ({
  id,
  userId: shop.userId,
  locationId: shop.locationId,
  totalAmount: 5,
  items: [{ quantity: 1, price_per_unit: 5, total_price: 5 }],
})

const localEvents = () => executeSelectQuery('SELECT * FROM ticket_action_events WHERE ticket_id = ?', [id])

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  shop = await signInToShop()
  manager = await hire('manager')
  id = randomUUID()
  const { locationId } = shop
  const policy = await useTicketActionPolicyStore.getState().setPolicy({
    locationId,
    pin: manager.pin_code,
    requireBillReprintOverride: true,
    requireTicketPrintOverride: false,
    requireAddItemsOverride: true,
  })
  // Puts the policy into the device's own cache, so that the offline tests can decide by it. A
  // test that wants no policy asks for another location instead.
  await persistTicketActionPolicyCache({ locationId, ...policy })
})
afterEach(goOnline)

// The same steps have to give the same approvals and counts wherever the decision is made. The
// last two cases differ in whether the backend already has the ticket when the connection goes.
test.each([
  { why: 'online', wasOffline: false, save: ticketService.saveTicketOnline },
  { why: 'offline, a ticket of the backend', wasOffline: true, save: ticketService.saveTicketOnline },
  {
    why: 'offline, a ticket that the backend has not seen',
    wasOffline: true,
    save: ticketService.saveTicketLocalFirst,
  },
])('a billed ticket needs a manager, and its count ends right: $why', async ({ wasOffline, save }) => {
  await save(aSave())
  if (wasOffline) goOffline()
  const pin = manager.pin_code

  // A PIN is given, but nobody is recorded as approving: no bill has been printed yet, so no
  // approval was needed.
  expect(await ask('add_items', { pin })).toMatchObject({ approvedBy: null, billPrintCount: 0, wasOffline })
  const first = await ask('bill_print')
  expect(first).toMatchObject({ approvedBy: null, billPrintCount: 1, ticketId: id })
  // A failed print still counts. The next bill is therefore a reprint that needs a PIN, and it
  // brings the count to 2.
  await markTicketActionResult(first.eventId, 'failed', 'Out of paper')

  await expect(ask('bill_print')).rejects.toBeInstanceOf(TicketActionOverrideRequiredError)
  await expect(ask('add_items')).rejects.toMatchObject({
    name: 'TicketActionOverrideRequiredError',
    action: 'add_items',
  })
  expect(await ask('ticket_print')).toMatchObject({ approvedBy: null, billPrintCount: 1 })
  expect(await ask('bill_print', { pin })).toMatchObject({ approvedBy: manager.id, billPrintCount: 2 })

  const { eventId } = await ask('add_items', { pin })
  expect(getPendingAddItemsAuthorization(id)).toBe(eventId)
  // An authorization to add items can be used once; the second call gets null.
  expect([consumeAddItemsAuthorization(id), consumeAddItemsAuthorization(id)]).toEqual([eventId, null])
  // Five requests were allowed: two for items, two for bills and one for a ticket print. The two
  // refused ones leave no event. Online, the events are held by the backend and none is kept here.
  expect(await localEvents()).toHaveLength(wasOffline ? 5 : 0)

  await goOnline()
  await ticketSyncService.syncPendingTickets()
  const [ticket] = await shop.read('saved_orders', { id })
  expect(ticket).toMatchObject({ bill_print_count: 2, last_bill_printed_by: manager.id })
  expect(ticket.first_bill_printed_at < ticket.last_bill_printed_at).toBe(true)
  const events = await shop.read('ticket_action_events')
  expect(events).toHaveLength(5)
  expect(events.find((event) => event.id === first.eventId)).toMatchObject({
    status: 'failed',
    error_message: 'Out of paper',
    policy_version: 1,
    was_offline: wasOffline,
  })
})

test('offline, the owner and roles from level 80 approve; anybody else leaves no trace', async () => {
  // Writes the role and the member straight to the backend, so the device does not know them until
  // it reads the team.
  async function hireAt(level: number, pin_code: string) {
    const job_role_id = await shop.add('job_roles', {
      name: `Level ${level}`,
      level,
      business_owner_id: shop.userId,
    })
    return shop.add('team_members', { preferred_name: 'Ben', pin_code, job_role_id })
  }
  await hireAt(79, '7979')
  const senior = await hireAt(80, '8080')
  await teamService.ensureOwnerTeamMember('1000')
  const owner = await teamService.authenticateWithPin('1000')
  // Has to happen while online: without a connection, PINs can only be compared with the team that
  // the device has already read.
  await Promise.all([teamService.getJobRoles(), teamService.getTeamMembers()])
  goOffline()
  // The count of 1 marks the ticket as billed, so adding items needs approval although no ticket
  // was saved.
  const approve = (pin: string) => ask('add_items', { pin, ticket: { id, bill_print_count: 1 } })

  // 7979 belongs to somebody one level below the limit, and 0000 to nobody who may approve. Both
  // get the same message.
  for (const pin of ['7979', '0000'])
    await expect(approve(pin)).rejects.toThrow('Invalid owner or manager PIN')
  expect(await localEvents()).toEqual([])
  expect((await approve('8080')).approvedBy).toBe(senior)
  expect((await approve('1000')).approvedBy).toBe(owner!.id)
})

test('offline without a policy, only a first bill and changes before it are free', async () => {
  goOffline()
  const unknown = { locationId: randomUUID() }
  // Printing a ticket is free under the shop's policy, so this refusal comes from having no policy
  // at all. The order below matters: after the first bill, adding items would need approval.
  // Events decided without a policy carry version 0.
  await expect(ask('ticket_print', unknown)).rejects.toBeInstanceOf(TicketActionOverrideRequiredError)
  await ask('add_items', unknown)
  await ask('bill_print', unknown)
  expect(await localEvents()).toMatchObject([{ policy_version: 0 }, { policy_version: 0 }])
})

test('offline, the larger count is counted on: each print once, also two at a time', async () => {
  await ticketService.saveTicketLocalFirst(aSave())
  goOffline()
  const print = (idempotencyKey: string) =>
    ask('bill_print', { ticket: { id, bill_print_count: 2 }, pin: manager.pin_code, idempotencyKey })
  // The request says 2 prints while the saved ticket has none, so counting goes on from 2 and
  // gives 3 and 4. The result is sorted because either print may come first.
  const [a, b] = await Promise.all([print('a'), print('b')])
  expect([a.billPrintCount, b.billPrintCount].sort()).toEqual([3, 4])
  // Repeating a key gives back its event without counting again. The count is the ticket's present
  // one, 4, even if this print was the third.
  expect(await print('a')).toMatchObject({ eventId: a.eventId, billPrintCount: 4 })
})

test('a bill that was printed offline protects its ticket before the backend has heard of it', async () => {
  await ticketService.saveTicketOnline(aSave())
  goOffline()
  // Known only to this device: no sync runs before the next request, which must still treat the
  // ticket as billed.
  await ask('bill_print')
  await goOnline()
  await expect(ask('add_items')).rejects.toBeInstanceOf(TicketActionOverrideRequiredError)
})

test('online, a ticket that waits to be sent is decided here; one that does not exist is an error', async () => {
  // Nothing has been saved yet, so neither the device nor the backend knows this ticket.
  await expect(ask('bill_print')).rejects.toMatchObject({ message: 'Ticket not found' })

  // The ticket arrives after the backend has looked for it, and before its answer is read here.
  const send = globalThis.fetch
  // The promise's function runs at once, so this placeholder is replaced before any request can
  // call it.
  let letTicketGo = () => {}
  const released = new Promise<void>((resolve) => (letTicketGo = resolve))
  jest.spyOn(globalThis, 'fetch').mockImplementation(async (address, request) => {
    // Holds the ticket back until the backend has answered the request for permission.
    if (String(address).includes('save_ticket_with_items')) await released
    const answer = await send(address, request)
    if (String(address).includes('authorize_ticket_action')) {
      letTicketGo()
      // The backend's answer is already fixed, but it is handed on only after the ticket has been
      // sent. The guard thus reads an answer given without the ticket at a moment when the ticket
      // no longer waits here, and must still decide on the device.
      await ticketSyncService.syncPendingTickets()
    }
    return answer
  })
  await ticketService.saveTicketLocalFirst(aSave())
  expect(await ask('bill_print')).toMatchObject({ wasOffline: true, billPrintCount: 1 })
})

test('a bill for which the backend gives no answer is printed all the same, and counts once', async () => {
  await ticketService.saveTicketOnline(aSave())
  loseNextAnswer()
  expect(await ask('bill_print')).toMatchObject({ approvedBy: null, billPrintCount: 1 })
  // The print was allowed without an answer. Sending it now must leave one print and one event,
  // whether or not the backend had already counted it.
  await ticketSyncService.syncPendingTickets()
  expect(await shop.read('saved_orders', { id })).toMatchObject([{ bill_print_count: 1 }])
  expect(await shop.read('ticket_action_events')).toHaveLength(1)
})

test('an outcome that the backend refuses is only logged', async () => {
  await failNext(shop.userId, 'POST', 'rpc/complete_ticket_action_event')
  // Must resolve although the backend refuses: the outcome is reported after the action, and a
  // rejection here would fail the test.
  await markTicketActionResult(randomUUID(), 'succeeded')
  expect(console.warn).toHaveBeenCalledWith(
    '[TicketActionGuard] Failed to update server event:',
    expect.anything(),
  )
})

test('a device that cannot note the print still allows it', async () => {
  goOffline()
  // Makes every insert of an event fail as a full disk would, while other tables stay writable.
  await safeExecuteQuery(
    "CREATE TRIGGER full BEFORE INSERT ON ticket_action_events BEGIN SELECT RAISE(ABORT, 'Disk full'); END",
  )
  // The trigger is dropped even if the request fails, so that it cannot block the events of a
  // later test.
  const allowed = await ask('bill_print').finally(() => safeExecuteQuery('DROP TRIGGER full'))
  expect(allowed).toMatchObject({ billPrintCount: 1 })
  expect(await localEvents()).toEqual([])
})
