import { randomUUID } from 'node:crypto'

import { signUpOwner, type Account } from '@test/backend'

const noon = '2026-01-05T12:00:00+00:00'

let client: Account['client']

beforeAll(async () => {
  client = (await signUpOwner()).client
})

interface Bundle {
  ticket: Record<string, unknown> & { id: string }
  items: (Record<string, unknown> & { id: string })[]
}

async function save(ticket: object, items: object[] = [], loaded: object[] = []) {
  const { data } = await client
    .rpc('save_ticket_with_items', { p_ticket: ticket, p_items: items, p_loaded: loaded as never })
    .throwOnError()
  return data as Bundle
}

const aLine = (over: object = {}) => ({ id: randomUUID(), quantity: 1, total_price: 1000, ...over })

async function openTicket(lines: object[] = [], over: object = {}) {
  const id = randomUUID()
  const total_amount = lines.reduce((sum, line) => sum + (line as { total_price: number }).total_price, 0)
  await save({ id, total_amount, ...over }, lines)
  return id
}

async function readTicket(id: string) {
  const { data } = await client
    .from('saved_orders')
    .select('*, saved_order_items(*)')
    .eq('id', id)
    .order('line_no', { referencedTable: 'saved_order_items' })
    .maybeSingle()
    .throwOnError()
  return data
}

describe('saving a ticket', () => {
  test('a new one takes the defaults, and is safe to save again', async () => {
    const id = randomUUID()
    const lines = [aLine({ note: 'No ice' }), aLine({ modifiers: '[{"option_id": "1"}]' }), aLine()]
    const ticket = { id, location_id: randomUUID(), status: null, table_id: '', created_at: noon }
    const saved = await save(ticket, lines)
    expect(saved.ticket).toMatchObject({ ...ticket, status: 'active', table_id: null, ticket_source: 'pos' })
    expect(saved.items).toMatchObject([
      { id: lines[0]!.id, note: 'No ice', status: 'pending', location_id: ticket.location_id },
      { id: lines[1]!.id, modifiers: [{ option_id: '1' }] },
      { id: lines[2]!.id },
    ])
    const again = await save(ticket, lines)
    expect(again.items.map((line) => line.id)).toEqual(lines.map((line) => line.id))
  })

  test('an existing one changes in what was sent, and loses what was taken off', async () => {
    const [staying, dropped, added] = [aLine(), aLine(), aLine()]
    const id = await openTicket([dropped, staying], {
      ticket_name: 'Ada',
      notes: 'Terrace',
      created_at: noon,
    })
    const { ticket, items } = await save(
      { id, notes: null, total_amount: 5, created_at: '2026-02-01T00:00:00Z' },
      [added, staying],
      [dropped, staying],
    )
    expect(ticket).toMatchObject({ ticket_name: 'Ada', notes: null, total_amount: 5, created_at: noon })
    expect(items.map((line) => line.id)).toEqual([staying.id, added.id])
  })

  test('whoever does not know its lines takes none of them away', async () => {
    const lines = [aLine(), aLine()]
    const id = await openTicket(lines)
    expect((await save({ id }, [aLine()])).items.map((line) => line.id)).toEqual([
      ...lines.map((line) => line.id),
      expect.any(String),
    ])
  })

  test.each([
    { stored: 'completed', sent: 'active', refusal: 'Ticket is already completed and cannot be reopened' },
    { stored: 'completed', sent: 'scheduled', refusal: 'Ticket is already completed and cannot be reopened' },
    { stored: 'void', sent: 'active', refusal: 'Ticket is already voided and cannot be reopened' },
    { stored: 'completed', sent: 'completed', refusal: 'Ticket is already completed and cannot be reopened' },
    { stored: 'completed', sent: 'void', refusal: 'Ticket is already completed and cannot be voided' },
    { stored: 'active', sent: 'void', left: 'voided' },
    { stored: 'scheduled', sent: 'active', left: 'active' },
  ])('$stored, then $sent: $left $refusal', async ({ stored, sent, refusal, left }) => {
    const id = await openTicket([aLine()], { status: stored })
    const { error } = await client.rpc('save_ticket_with_items', {
      p_ticket: { id, status: sent, notes: 'New' },
    })
    expect(error && [error.code, error.message]).toEqual(refusal ? ['P0001', refusal] : null)
    const ticket = await readTicket(id)
    if (refusal) expect(ticket).toMatchObject({ notes: null, saved_order_items: [{}] })
    else expect(ticket).toMatchObject({ notes: 'New', status: left })
  })

  test('the larger count of printed bills wins, with its times', async () => {
    const printed = { bill_print_count: 2, last_bill_printed_at: noon }
    const id = await openTicket([], printed)
    await save({ id, bill_print_count: 1, last_bill_printed_at: null })
    expect(await readTicket(id)).toMatchObject(printed)
    await save({ id, bill_print_count: 3, last_bill_printed_at: null })
    expect(await readTicket(id)).toMatchObject({ bill_print_count: 3, last_bill_printed_at: null })
  })

  test('an open one of a deleted location goes to one that is there, a paid one stays', async () => {
    const owner = (await signUpOwner()).client
    const open = async (name: string, is_default = false) => {
      const { data } = await owner.from('pos_locations').insert({ name, is_default }).select().single()
      return data!.id
    }
    const [kiosk, market, grill] = [await open('Kiosk'), await open('Market'), await open('Grill', true)]
    const saveAt = async (location_id: string, over: object = {}) => {
      const ticket = { id: randomUUID(), location_id, ...over }
      const { data } = await owner
        .rpc('save_ticket_with_items', { p_ticket: ticket, p_items: [aLine()] as never })
        .throwOnError()
      return (data as unknown as Bundle).ticket
    }
    const ticket = await saveAt(kiosk)
    await owner.from('saved_orders').update({ location_id: market }).eq('id', ticket.id).throwOnError()
    await owner.from('pos_locations').update({ is_active: false }).eq('id', kiosk).throwOnError()

    expect(await saveAt(kiosk)).toMatchObject({ location_id: grill })
    expect(await saveAt(kiosk, { id: ticket.id })).toMatchObject({ location_id: market })
    expect(await saveAt(kiosk, { status: 'completed' })).toMatchObject({ location_id: kiosk })
    const inserted = await owner.from('saved_orders').insert({ location_id: kiosk }).select().throwOnError()
    expect(inserted.data).toMatchObject([{ location_id: grill }])
  })

  test('a ticket without an id is refused', async () => {
    const { error } = await client.rpc('save_ticket_with_items', { p_ticket: { id: 'local-1' } })
    expect(error?.code).toBe('22023')
  })
})

const merge = (p_target_id: string, p_source_id: string, p_voided_by?: string) =>
  client.rpc('merge_tickets', { p_target_id, p_source_id, p_voided_by })

describe('merging', () => {
  test('equal lines add up, others move to the end, and the source is voided', async () => {
    const options = (...ids: string[]) => ids.map((option_id) => ({ option_id }))
    const target = await openTicket(
      [
        aLine({ note: 'A', modifiers: options('1', '2'), status: 'completed' }),
        aLine({ note: 'B', status: 'completed' }),
      ],
      { discount_amount: 500, ticket_code: 'T1' },
    )
    const moved = aLine({ note: 'A', modifiers: options('1'), total_price: 50 })
    const source = await openTicket([
      moved,
      aLine({ note: 'A', modifiers: options('2', '1'), quantity: 2, total_price: 1500 }),
      aLine({ note: 'A', modifiers: options('1'), total_price: 70 }),
    ])
    const voider = randomUUID()
    const { data } = await merge(target, source, voider).throwOnError()
    expect(data.target.ticket.total_amount).toBe(1000 + 1000 + 50 + 1500 + 70 - 500)
    expect(data.target.items).toMatchObject([
      { note: 'A', quantity: 3, total_price: 2500, is_new: true, status: 'pending' },
      { note: 'B', quantity: 1, is_new: false, status: 'completed' },
      { id: moved.id, quantity: 2, total_price: 120, is_new: true, status: 'pending' },
    ])
    expect(data.source).toMatchObject({
      ticket: {
        status: 'voided',
        void_reason_code: 'merged',
        void_reason_note: 'Merged into ticket T1',
        voided_by: voider,
        total_amount: 0,
      },
      items: [],
    })
  })

  test.each([
    {
      why: 'into itself',
      tickets: async () => Array(2).fill(await openTicket()),
      refusal: ['P0001', 'Cannot merge a ticket into itself'],
    },
    {
      why: 'a ticket that is not there',
      tickets: async () => [await openTicket(), randomUUID()],
      refusal: ['P0002', 'Ticket not found'],
    },
    {
      why: 'a closed ticket',
      tickets: async () => [await openTicket(), await openTicket([], { status: 'completed' })],
      refusal: ['P0001', 'Only active tickets can be merged'],
    },
    {
      why: 'tickets of two locations',
      tickets: async () => [await openTicket(), await openTicket([], { location_id: randomUUID() })],
      refusal: ['P0001', 'Tickets must belong to the same business and location'],
    },
  ])('refused: $why', async ({ tickets, refusal }) => {
    const [target, source] = await tickets()
    const { error } = await merge(target!, source!)
    expect([error?.code, error?.message]).toEqual(refusal)
  })
})

const split = (p_ticket_id: string, p_moves: object[], more: object = {}) =>
  client.rpc('split_ticket', { p_ticket_id, p_moves, ...more })

describe('splitting', () => {
  test('moves quantities with their share of the money', async () => {
    const [shared, whole, left] = [
      aLine({ quantity: 3, total_price: 10, status: 'completed' }),
      aLine({ note: 'Hot', total_price: 5 }),
      aLine({ total_price: 0.05, quantity: 2 }),
    ]
    const [location_id, p_new_ticket_id] = [randomUUID(), randomUUID()]
    const ticket = { location_id, discount_amount: 1, notes: 'Terrace' }
    const id = await openTicket([shared, whole, left], ticket)
    const moves = [
      { id: shared.id, quantity: 1 },
      { item_id: '', note: 'Hot', quantity: 1 },
      { id: left.id, quantity: 1 },
      { id: randomUUID(), quantity: 0 },
    ]
    const { data } = await split(id, moves, { p_new_ticket_id, p_new_ticket_name: 'Ben' }).throwOnError()
    expect(data.source.ticket.total_amount).toBeCloseTo(6.67 + 0.03 - 1, 10)
    expect(data.source.items).toMatchObject([
      { id: shared.id, quantity: 2, total_price: 6.67 },
      { id: left.id, quantity: 1, total_price: 0.03 },
    ])
    const code = `${location_id.replaceAll('-', '').slice(0, 3)}${p_new_ticket_id.replaceAll('-', '')}`
    expect(data.new_ticket.ticket).toMatchObject({
      id: p_new_ticket_id,
      ticket_name: 'Ben',
      ticket_code: code.toUpperCase(),
      location_id,
      status: 'active',
      notes: null,
      discount_amount: 0,
      total_amount: 8.36,
    })
    expect(data.new_ticket.items).toMatchObject([
      { quantity: 1, total_price: 3.33, status: 'completed' },
      { note: 'Hot', total_price: 5 },
      { total_price: 0.03 },
    ])
  })

  const two = aLine({ quantity: 2 })
  afterEach(() => client.from('saved_order_items').delete().eq('id', two.id).throwOnError())
  test.each([
    {
      why: 'more than there is',
      moves: [{ id: two.id, quantity: 3 }],
      refusal: 'Cannot move more quantity than exists on the ticket',
    },
    {
      why: 'more than an earlier move left',
      moves: [
        { id: two.id, quantity: 1 },
        { id: two.id, quantity: 2 },
      ],
      refusal: 'Cannot move more quantity than exists on the ticket',
    },
    {
      why: 'a line that is not there',
      moves: [{ id: randomUUID(), quantity: 1 }],
      refusal: 'Split move references a missing ticket item',
    },
    {
      why: 'nothing',
      moves: [{ id: two.id, quantity: 0 }],
      refusal: 'At least one item quantity must be moved',
    },
    {
      why: 'everything',
      moves: [{ id: two.id, quantity: 2 }],
      refusal: 'Split must leave at least one item on the original ticket',
    },
    {
      why: 'a closed ticket',
      status: 'voided',
      moves: [{ id: two.id, quantity: 1 }],
      refusal: 'Only active tickets can be split',
    },
  ])('refused: $why', async ({ moves, status, refusal }) => {
    const id = await openTicket([two], { status })
    const p_new_ticket_id = randomUUID()
    const { error } = await split(id, moves, { p_new_ticket_id })
    expect([error?.code, error?.message]).toEqual(['P0001', refusal])
    expect(await readTicket(p_new_ticket_id)).toBeNull()
    expect(await readTicket(id)).toMatchObject({ saved_order_items: [{ quantity: 2 }] })
  })

  test('no other ticket takes what is split off, and none that is missing gives any', async () => {
    const line = aLine({ quantity: 3 })
    const [id, p_new_ticket_id] = [await openTicket([line]), await openTicket()]
    const { error } = await split(id, [{ id: line.id, quantity: 1 }], { p_new_ticket_id })
    expect(error?.message).toBe('Destination ticket already exists')
    expect((await split(randomUUID(), [])).error?.code).toBe('P0002')
  })
})

test('a merged ticket that another register has opened again can be merged again', async () => {
  const [target, source] = [await openTicket([aLine()]), await openTicket([aLine()])]
  await merge(target, source).throwOnError()
  await client.from('saved_orders').update({ status: 'active' }).eq('id', source).throwOnError()
  await save({ id: source }, [aLine({ note: 'late' })])
  const { data } = await merge(target, source).throwOnError()
  expect(data).toMatchObject({
    source: { ticket: { status: 'voided' }, items: [] },
    target: { items: [{}, { note: 'late' }] },
  })
})

test('a split and a merge that the browser sends again are made once, and are no failure', async () => {
  const line = aLine({ quantity: 3 })
  const [id, other, p_new_ticket_id] = [await openTicket([line]), await openTicket([aLine()]), randomUUID()]
  const requests = [
    () => split(id, [{ id: line.id, quantity: 1 }], { p_new_ticket_id }),
    () => merge(id, other),
  ]
  for (const send of requests) {
    const [first, again] = await Promise.all([send(), send()])
    expect([first.error, again.error]).toEqual([null, null])
    expect(again.data).toEqual(first.data)
  }
  expect(await readTicket(id)).toMatchObject({ saved_order_items: [{ quantity: 3 }] })
})
