import { randomUUID } from 'node:crypto'

import { signUpOwner, type Account } from '@test/backend'

const [here, elsewhere] = [randomUUID(), randomUUID()]
const PINS = { owner: '0001', manager: '0002', away: '0003', cashier: '0004', lead: '0005', former: '0006' }

let client: Account['client']
const ids: Record<string, string> = {}

beforeAll(async () => {
  const account = await signUpOwner()
  client = account.client
  await client
    .from('pos_locations')
    .insert([
      { id: here, name: 'Here' },
      { id: elsewhere, name: 'Elsewhere' },
    ])
    .throwOnError()
  const owner = { owner_user_id: account.userId, requested_pin: PINS.owner }
  ids.owner = (await client.rpc('ensure_owner_team_member', owner).throwOnError()).data
  await client.from('job_roles').insert({ name: 'Shift lead', level: 80 }).throwOnError()
  const { data: roles } = await client.from('job_roles').select('id, name').throwOnError()
  const hire = async (who: keyof typeof PINS, role: string, more: object = {}) => {
    const job_role_id = roles!.find(({ name }) => name === role)!.id
    const member = { preferred_name: who, pin_code: PINS[who], job_role_id, ...more }
    ids[who] = (
      await client.from('team_members').insert(member).select('id').single().throwOnError()
    ).data!.id
  }
  await hire('manager', 'Manager', { location_id: here })
  await hire('away', 'Manager', { location_id: elsewhere })
  await hire('cashier', 'Cashier')
  await hire('lead', 'Shift lead')
  await hire('former', 'Manager', { is_active: false })
})

const setPolicy = (
  p_pin: string,
  [reprint, print, add]: boolean[] = [true, true, true],
  p_location_id = here,
) =>
  client.rpc('update_location_ticket_action_policy', {
    p_location_id,
    p_pin,
    p_require_bill_reprint_override: reprint,
    p_require_ticket_print_override: print,
    p_require_add_items_override: add,
  })

async function openTicket(bill_print_count = 0, location_id: string | null = here) {
  const ticket = { location_id, bill_print_count }
  return (await client.from('saved_orders').insert(ticket).select('id').single().throwOnError()).data!.id
}

const authorize = (p_ticket_id: string, p_action: string, more: object = {}) =>
  client.rpc('authorize_ticket_action', { p_ticket_id, p_action, ...more })

describe('without a policy', () => {
  test.each([
    { action: 'bill_print', printed: 1, isFree: true },
    { action: 'ticket_print', printed: 1, isFree: true },
    { action: 'add_items', printed: 0, isFree: true },
    { action: 'add_items', printed: 1, isFree: false },
  ])('$action after $printed bills: allowed $isFree', async ({ action, printed, isFree }) => {
    const { data, error } = await authorize(await openTicket(printed, elsewhere), action)
    if (isFree) expect(data).toMatchObject([{ approved_by: null }])
    else expect([error?.code, error?.message]).toEqual(['P0001', 'Owner or manager override required'])
  })
})

describe('under a policy', () => {
  beforeAll(() => setPolicy(PINS.owner).throwOnError())

  test.each([
    { who: 'owner', approves: true },
    { who: 'manager', approves: true },
    { who: 'lead', approves: true },
    { who: 'away', approves: false },
    { who: 'cashier', approves: false },
    { who: 'former', approves: false },
    { who: 'nobody', approves: false },
  ])('$who approves: $approves', async ({ who, approves }) => {
    const p_pin = { ...PINS, nobody: null }[who]
    const { data, error } = await authorize(await openTicket(), 'ticket_print', { p_pin })
    if (approves) expect(data).toMatchObject([{ approved_by: ids[who], bill_print_count: 0 }])
    else expect(error?.message).toBe('Owner or manager override required')
    expect((await setPolicy(p_pin ?? '')).error?.message).toBe(
      approves ? undefined : 'Invalid owner or manager PIN',
    )
  })

  test('a bill is counted once for each key, and only its reprint needs a PIN', async () => {
    const ticket = await openTicket()
    const p_idempotency_key = randomUUID()
    const first = (await authorize(ticket, 'bill_print', { p_idempotency_key }).throwOnError()).data
    expect(first).toEqual([{ event_id: expect.any(String), approved_by: null, bill_print_count: 1 }])
    expect((await authorize(ticket, 'bill_print', { p_idempotency_key })).data).toEqual(first)
    expect((await authorize(ticket, 'bill_print')).error?.message).toBe('Owner or manager override required')
    const second = await authorize(ticket, 'bill_print', { p_pin: PINS.manager })
    expect(second.data).toMatchObject([{ approved_by: ids.manager, bill_print_count: 2 }])

    const { data: printed } = await client.from('saved_orders').select().eq('id', ticket).single()
    expect(printed).toMatchObject({ bill_print_count: 2, last_bill_printed_by: ids.manager })
    expect(Date.parse(printed!.first_bill_printed_at)).toBeLessThan(Date.parse(printed!.last_bill_printed_at))
  })
})

test('the outcome of an event is noted; an unknown event is not an error', async () => {
  const [event] = (await authorize(await openTicket(), 'bill_print').throwOnError()).data!
  const finish = (p_event_id: string, p_status: string) =>
    client
      .rpc('complete_ticket_action_event', { p_event_id, p_status, p_error_message: 'No paper' })
      .throwOnError()
  await finish(event.event_id, 'failed')
  await finish(event.event_id, 'lost')
  await finish(randomUUID(), 'succeeded')
  const { data } = await client.from('ticket_action_events').select().eq('id', event.event_id).single()
  expect(data).toMatchObject({ status: 'failed', error_message: 'No paper' })
})

test('events made offline count a bill once, also before their ticket is there', async () => {
  const ticket = await openTicket()
  const event = { id: randomUUID(), idempotency_key: randomUUID(), action: 'bill_print', status: 'succeeded' }
  const send = (more: object) =>
    client.rpc('sync_offline_ticket_action_event', { p_event: { ...event, ...more } }).throwOnError()
  const occurred_at = '2026-01-05T12:00:00+00:00'
  await send({ ticket_id: ticket, occurred_at })
  await send({ ticket_id: ticket, occurred_at })
  await send({ ticket_id: ticket, id: randomUUID() })
  await send({ ticket_id: randomUUID(), id: randomUUID(), idempotency_key: randomUUID() })
  const { data } = await client.from('saved_orders').select().eq('id', ticket).single()
  expect(data).toMatchObject({ bill_print_count: 1, last_bill_printed_at: occurred_at })
  const { data: stored } = await client.from('ticket_action_events').select().eq('id', event.id)
  expect(stored).toMatchObject([{ was_offline: true, status: 'succeeded', occurred_at }])
})

test('a policy gets a new version with every change', async () => {
  const { data: first } = await setPolicy(PINS.owner, [true, false, false], elsewhere).throwOnError()
  expect(first).toMatchObject({
    location_id: elsewhere,
    version: 1,
    require_bill_reprint_override: true,
    require_ticket_print_override: false,
    require_add_items_override: false,
  })
  const { data: second } = await setPolicy(PINS.away, [false, true, true], elsewhere).throwOnError()
  expect(second).toMatchObject({ version: 2, require_bill_reprint_override: false })
})

test.each([
  [
    'an unknown action',
    () => openTicket().then((id) => authorize(id, 'void')),
    '22023',
    'Unknown ticket action',
  ],
  ['an unknown ticket', () => authorize(randomUUID(), 'bill_print'), 'P0002', 'Ticket not found'],
  [
    'an unknown location',
    () => setPolicy(PINS.owner, undefined, randomUUID()),
    'P0002',
    'Location not found',
  ],
])('%s is refused', async (_what, ask, code, message) => {
  expect((await ask()).error).toMatchObject({ code, message })
})
