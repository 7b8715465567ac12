/*
 * Drives the database procedures that save, pay, void, merge and split tickets which several
 * registers change at once, often from an outdated view. A register sends the lines it has now as
 * p_items and those it started from as p_loaded, and the difference between the two is its change.
 * An answer can name in moved_to the ticket on which other lines go on, and tell in paid_twice
 * whether the money was for something already paid. Most tests play two registers one after the
 * other and then compare the tickets as short texts. The owner and the soda are set once in
 * beforeAll and shared, while tickets are kept apart by random ids.
 */
import { randomUUID } from 'node:crypto'

import { type Account, operator, signUpOwner } from '@test/backend'

/**
 * Set in beforeAll, so these can be used inside tests but not while the tables of test.each are
 * built.
 */
let owner: Account
let soda: string

beforeAll(async () => {
  owner = await signUpOwner()
  // Stock is tracked on the item and on its variation, and starts at 100, so that the tests on
  // second payments can see a deduction.
  const item = { id: randomUUID(), name: 'Soda', user_id: owner.userId, track_stock: true }
  await owner.client.from('pos_items').insert(item).throwOnError()
  soda = randomUUID()
  const variation = { id: soda, item_id: item.id, user_id: owner.userId, name: 'Regular', price: 100 }
  await owner.client
    .from('pos_variations')
    .insert({ ...variation, stock_quantity: 100, track_stock: true })
    .throwOnError()
})

/**
 * The id tells which line is meant across registers and tickets. Two lines with the same note and
 * different ids are separate orders, which several tests below depend on.
 */
interface Line {
  id: string
  note: string
  quantity: number
  total_price: number
}

/** A line at 100 for each unit. */
const some = (note: string, quantity = 1): Line => ({
  id: randomUUID(),
  note,
  quantity,
  total_price: quantity * 100,
})
/**
 * Sets the quantity instead of adding to it, and keeps id and note. It can also lower a line:
 * more(line, 2) on a line of 3 stands for one taken off.
 */
const more = (line: Line, quantity: number): Line => ({ ...line, quantity, total_price: quantity * 100 })

/**
 * moved_to is missing when no lines went to another ticket, and some tests check just that.
 */
type Answer = { moved_to?: { ticket: { id: string } }; paid_twice?: boolean; ticket: { id: string } }

/**
 * The casts serve the type checker alone; the name in `procedure` is what is sent. An error is
 * thrown, so that a failed step ends its test at once and a refusal can be matched by its message.
 */
async function call(procedure: string, args: object): Promise<Answer> {
  const { data, error } = await owner.client.rpc(procedure as 'close_ticket', args as never)
  if (error) throw new Error(error.message)
  return data as unknown as Answer
}

const totalOf = (lines: Line[]) => lines.reduce((sum, line) => sum + line.total_price, 0)

/**
 * The id is chosen here, as a register does that works without a network. The empty p_loaded marks
 * all lines as new.
 */
async function open(...lines: Line[]): Promise<string> {
  const id = randomUUID()
  const ticket = { id, ticket_name: 'Table 4', total_amount: totalOf(lines) }
  await call('save_ticket_with_items', { p_ticket: ticket, p_items: lines, p_loaded: [] })
  return id
}

/** Saves a ticket from one register: the lines that it loaded, and those that it has now. */
const save = (id: string, loaded: Line[], items: Line[], over: object = {}) =>
  call('save_ticket_with_items', {
    p_ticket: { id, total_amount: totalOf(items) },
    p_items: items,
    p_loaded: loaded,
    ...over,
  })

/**
 * By default the register charges exactly what it loaded. A test passes `loaded` separately when
 * lines were changed at the till without a save. Each call without `payment` is a new payment, so
 * a repeated one has to be given the same id.
 */
const pay = (id: string, lines: Line[], payment = randomUUID(), loaded = lines) =>
  call('close_ticket', {
    p_ticket: { id, status: 'completed', total_amount: totalOf(lines) },
    p_items: lines,
    p_loaded: loaded,
    p_payment_id: payment,
  })

/**
 * The lines of the source go to the target. A merge that is told late adds a p_change_id through
 * `over`.
 */
const merge = (target: string, source: string, over = {}) =>
  call('merge_tickets', { p_target_id: target, p_source_id: source, ...over })

/** Reads a ticket as a text such as "active 300: 2 juice, 1 tea". */
async function read(id: string): Promise<string> {
  // Sorting by note makes the text independent of the order in which the lines were stored.
  const { data } = await owner.client
    .from('saved_orders')
    .select('status, total_amount, items:saved_order_items(note, quantity)')
    .eq('id', id)
    .order('note', { referencedTable: 'items' })
    .single()
    .throwOnError()
  const lines = data.items.map(({ note, quantity }) => `${quantity} ${note}`)
  // A ticket without lines ends in a colon and a space, which is why an emptied one is compared
  // with 'voided 0: '.
  return `${data.status} ${data.total_amount}: ${lines.join(', ')}`
}

describe('two registers change what they have loaded', () => {
  // `a` and `b` are two registers that both loaded 2 teas. Each function turns that list into what
  // its register has when it saves, with `a` saving first.
  test.each([
    {
      why: 'each adds a round',
      a: ([tea]: Line[]) => [tea!, some('juice')],
      b: ([tea]: Line[]) => [tea!, some('cake')],
      left: 'active 400: 1 cake, 1 juice, 2 tea',
    },
    {
      why: 'both want more of a line',
      // The changes add up: from 2, one register adds 1 and the other 3, which makes 6. Storing
      // the last quantity as it stands would give 5 and lose a tea.
      a: ([tea]: Line[]) => [more(tea!, 3)],
      b: ([tea]: Line[]) => [more(tea!, 5)],
      left: 'active 600: 6 tea',
    },
    {
      why: 'one takes a line off that the other has more of',
      // The first save makes 3 teas. The second register takes off the 2 it knew of, so the one it
      // had not seen stays.
      a: ([tea]: Line[]) => [more(tea!, 3)],
      b: () => [some('juice')],
      left: 'active 200: 1 juice, 1 tea',
    },
    {
      why: 'both take the same off',
      a: () => [some('juice')],
      b: () => [some('cake')],
      left: 'active 200: 1 cake, 1 juice',
    },
    {
      why: 'one writes a note, the other adds',
      // The second register still sends the old note, but has not changed it since loading, so it
      // must not overwrite the new one.
      a: ([tea]: Line[]) => [{ ...tea!, note: 'tea, hot' }],
      b: ([tea]: Line[]) => [more(tea!, 3)],
      left: 'active 300: 3 tea, hot',
    },
    {
      why: 'both write a note',
      // Notes are combined by their parts between commas: one register puts 'no nuts' in front,
      // the other appends 'hot', and 'tea' stays once.
      a: ([tea]: Line[]) => [{ ...tea!, note: 'no nuts, tea' }],
      b: ([tea]: Line[]) => [{ ...tea!, note: 'tea, hot' }],
      left: 'active 200: 2 no nuts, tea, hot',
    },
    {
      why: 'one writes a note, the other takes it out',
      // Taking out 'tea' removes that part alone, and 'no nuts' from the other register stays.
      a: ([tea]: Line[]) => [{ ...tea!, note: 'tea, no nuts' }],
      b: ([tea]: Line[]) => [{ ...tea!, note: '' }],
      left: 'active 200: 2 no nuts',
    },
  ])('$why', async ({ a, b, left }) => {
    const loaded = [some('tea', 2)]
    const id = await open(...loaded)
    await save(id, loaded, a(loaded))
    // Still sent with the old `loaded`, although the ticket has changed since. This outdated view
    // is what the cases are about.
    await save(id, loaded, b(loaded))
    expect(await read(id)).toBe(left)
  })

  test('a name that was changed there outlives a round that is added here', async () => {
    const loaded = [some('tea')]
    const id = await open(...loaded)
    // save() sends no name by default, so the round that follows leaves the name alone instead of
    // clearing it.
    await save(id, loaded, loaded, { p_ticket: { id, ticket_name: 'Terrace' } })
    const { ticket } = await save(id, loaded, [...loaded, some('juice')])
    expect(ticket).toMatchObject({ ticket_name: 'Terrace', total_amount: 200 })
  })

  test('a round for a ticket whose first save was refused brings all that was ordered', async () => {
    // The ticket is not in the database, though the register believes its tea is. Storing just the
    // difference would bring the juice and lose the tea.
    const [id, loaded] = [randomUUID(), [some('tea')]]
    await save(id, loaded, [...loaded, some('juice')])
    expect(await read(id)).toBe('active 200: 1 juice, 1 tea')
  })

  test('a save whose answer was lost is made once, also when more was added before the next try', async () => {
    const loaded = [some('tea')]
    const id = await open(...loaded)
    // The change id lets the second, identical call be recognised, so the tea goes from 1 to 2 and
    // stays there.
    const first = { p_change_id: randomUUID() }
    await save(id, loaded, [more(loaded[0]!, 2)], first)
    await save(id, loaded, [more(loaded[0]!, 2)], first)
    // The next try goes from 1 to 3 and names the earlier change, which already brought one of
    // these two. One more is added, giving 3; without p_earlier_ids it would be 4.
    const next = { p_change_id: randomUUID(), p_earlier_ids: [first.p_change_id] }
    await save(id, loaded, [more(loaded[0]!, 3)], next)
    expect(await read(id)).toBe('active 300: 3 tea')
    // The other way round: the first try arrives after the second.
    const late = { p_change_id: randomUUID() }
    // Here the second try makes the step from 3 to 4 and names the first as done. When that one
    // arrives after all, it must add nothing, or there would be 5.
    const again = { p_change_id: randomUUID(), p_earlier_ids: [late.p_change_id] }
    await save(id, [more(loaded[0]!, 3)], [more(loaded[0]!, 4)], again)
    await save(id, [more(loaded[0]!, 3)], [more(loaded[0]!, 4)], late)
    expect(await read(id)).toBe('active 400: 4 tea')
  })
})

describe('a ticket that is paid while another register works on it', () => {
  test('closes with what was paid; a round that came before goes on', async () => {
    const loaded = [some('tea')]
    const id = await open(...loaded)
    await save(id, loaded, [...loaded, some('juice')])
    // This register did not know of the juice. It closes the ticket with its tea, and the juice
    // goes on under the same name.
    const { moved_to } = await pay(id, loaded)
    expect(await read(id)).toBe('completed 100: 1 tea')
    expect(await read(moved_to!.ticket.id)).toBe('active 100: 1 juice')
    expect(moved_to!.ticket).toMatchObject({ ticket_name: 'Table 4' })
  })

  test('a later round is refused online, and becomes a new ticket when it was made offline', async () => {
    const loaded = [some('tea')]
    const id = await open(...loaded)
    await pay(id, loaded)
    // Compared with what was loaded, this is one more tea and a juice. The new ticket gets these
    // two, not the tea that is already paid.
    const late = [more(loaded[0]!, 2), some('juice')]
    await expect(save(id, loaded, late)).rejects.toThrow('Ticket is already completed')
    const { moved_to } = await save(id, loaded, late, { p_is_late: true })
    // Sent for the closed ticket again, yet the cake has to join the ticket that the first late
    // round created: 1 cake, 1 juice and 1 tea make 300.
    await save(id, late, [...late, some('cake')], { p_is_late: true })
    expect(await read(id)).toBe('completed 100: 1 tea')
    expect(await read(moved_to!.ticket.id)).toBe('active 300: 1 cake, 1 juice, 1 tea')
    // Without new lines there is no new ticket.
    expect(await save(id, loaded, [], { p_is_late: true })).not.toHaveProperty('moved_to')
  })

  test('what was added without a network can be changed there, also when the ticket was closed meanwhile', async () => {
    const [tea, juice, cake] = [some('tea'), some('juice', 3), some('cake')]
    const id = await open(tea)
    await pay(id, [tea])
    const change = (loaded: Line[], items: Line[]) => save(id, loaded, items, { p_is_late: true })
    // Against the one paid tea this adds 2 teas, 3 juices and a cake, which form the new ticket.
    const first = [more(tea, 3), juice, cake]
    const { moved_to } = await change([tea], first)
    // One tea, one juice and the cake come off again. The new ticket keeps 1 tea and 2 juices, 300
    // in all, and the paid tea does not count towards it.
    const second = [more(tea, 2), { ...more(juice, 2), note: 'juice, cold' }]
    await change(first, second)
    expect(await read(moved_to!.ticket.id)).toBe('active 300: 2 juice, cold, 1 tea')
    // Back to the one tea that was paid, so nothing remains on the new ticket and it is voided.
    await change(second, [tea])
    expect([await read(id), await read(moved_to!.ticket.id)]).toEqual(['completed 100: 1 tea', 'voided 0: '])
  })

  test('what had been merged away from a ticket before it was paid is changed where it is', async () => {
    const [tea, juice] = [some('tea'), some('juice', 3)]
    const [source, target] = [await open(juice), await open(tea)]
    await merge(target, source)
    const { moved_to } = await pay(target, [tea])
    // The register still names the source. Its change has to follow the juice first to the target
    // and from there to the ticket that went on after the payment.
    await save(source, [juice], [{ ...more(juice, 2), note: 'juice, cold' }], { p_is_late: true })
    expect(await read(moved_to!.ticket.id)).toBe('active 200: 2 juice, cold')
  })

  test('a second payment for what was ordered after the first one closes that', async () => {
    const loaded = [some('tea')]
    const id = await open(...loaded)
    await pay(id, loaded)
    const ordered = [some('juice', 2)]
    const { moved_to } = await save(id, loaded, ordered, { p_is_late: true })
    const payment = randomUUID()
    // Sent for the first ticket, the payment closes the one that holds the juices. Repeating it
    // with the same id gives the same answer, whereas a new id at the end is a second payment for
    // the same juices.
    expect(await pay(id, ordered, payment)).toMatchObject({ paid_twice: false })
    expect(await pay(id, ordered, payment)).toMatchObject({ paid_twice: false })
    expect(await read(moved_to!.ticket.id)).toBe('completed 200: 2 juice')
    expect(await pay(id, ordered)).toMatchObject({ paid_twice: true })
  })

  test('what only a second payment was for goes back with it, and has yet to be paid', async () => {
    const loaded = [some('tea', 2)]
    const id = await open(...loaded)
    await pay(id, loaded)
    // Two teas are paid already, so this payment covers them again, plus one tea and a juice.
    // Since its money goes back, these two stay open, for 200.
    const [payment, charged] = [randomUUID(), [more(loaded[0]!, 3), some('juice')]]
    const { moved_to, paid_twice } = await pay(id, charged, payment, loaded)
    // The same payment once more must not add another tea and juice to the open ticket.
    await pay(id, charged, payment, loaded)
    expect(paid_twice).toBe(true)
    expect(await read(moved_to!.ticket.id)).toBe('active 200: 1 juice, 1 tea')
    expect(await read(id)).toBe('completed 200: 2 tea')
  })

  test('what was taken off or added at the till, and never saved, is as it was paid', async () => {
    const loaded = [some('tea', 2), some('juice')]
    const id = await open(...loaded)
    // One tea and the juice come off and a cake is added, all relative to `loaded`. No other
    // register has added anything, so there is nothing to move elsewhere.
    const paid = [more(loaded[0]!, 1), some('cake')]
    expect(await pay(id, paid, randomUUID(), loaded)).not.toHaveProperty('moved_to')
    expect(await read(id)).toBe('completed 200: 1 cake, 1 tea')
  })

  test('a payment that was taken before a void has its lines; the rest stays voided', async () => {
    const loaded = [some('tea', 2), some('juice')]
    const id = await open(...loaded)
    const ticket = { id, status: 'voided', void_reason_code: 'other' }
    await call('close_ticket', { p_ticket: ticket, p_items: loaded, p_loaded: loaded })
    expect(await pay(id, [loaded[1]!])).not.toHaveProperty('moved_to')
    expect(await read(id)).toBe('completed 100: 1 juice')
    // The answer does not name the ticket with the voided rest, so it is found by its column
    // `continues`, which holds the id of the paid one.
    const { data } = await owner.client.from('saved_orders').select('id').eq('continues', id).throwOnError()
    expect(await read(data![0]!.id)).toBe('voided 200: 2 tea')
  })

  test('a void takes what its register had loaded, and leaves a later round', async () => {
    const loaded = [some('tea')]
    const id = await open(...loaded)
    await save(id, loaded, [...loaded, some('juice')])
    const ticket = { id, status: 'voided', void_reason_code: 'other' }
    // Closing as voided splits the ticket like a payment does: the loaded tea is voided, and the
    // juice goes on.
    const { moved_to } = await call('close_ticket', { p_ticket: ticket, p_items: loaded, p_loaded: loaded })
    expect(await read(id)).toBe('voided 100: 1 tea')
    expect(await read(moved_to!.ticket.id)).toBe('active 100: 1 juice')
  })
})

describe('merged and split while it is paid', () => {
  test('a payment takes its lines back out of the ticket that they were merged into', async () => {
    // Both lines are called tea. The quantities 7 and 5 show whether the payment took out its own
    // line or the equal one.
    const [ours, theirs] = [[some('tea', 7)], [some('tea', 5)]]
    const [source, target] = [await open(...ours), await open(...theirs)]
    await merge(target, source)
    await pay(source, ours)
    expect([await read(source), await read(target)]).toEqual(['completed 700: 7 tea', 'active 500: 5 tea'])
    await pay(target, theirs)
    expect(await read(target)).toBe('completed 500: 5 tea')
  })

  test('paid with its new ticket already, it is paid twice', async () => {
    const [ours, theirs] = [[some('tea')], [some('juice')]]
    const [source, target] = [await open(...ours), await open(...theirs)]
    await merge(target, source)
    await pay(target, [...ours, ...theirs])
    // The tea was charged as part of the target, so the source has nothing left to sell, and the
    // target must stay as it was paid.
    expect(await pay(source, ours)).toMatchObject({ paid_twice: true })
    expect(await read(target)).toBe('completed 200: 1 juice, 1 tea')
  })

  test.each(['source', 'target'] as const)('a late merge leaves a paid %s alone', async (paid) => {
    const lines = { source: [some('tea')], target: [some('juice')] }
    const ids = { source: await open(...lines.source), target: await open(...lines.target) }
    await pay(ids[paid], lines[paid])
    // One of the two is paid by now, so the merge must change neither of them. It still has to
    // return without an error, as call() would throw.
    await merge(ids.target, ids.source, { p_change_id: randomUUID() })
    expect(await read(ids.source)).toBe(`${paid === 'source' ? 'completed' : 'active'} 100: 1 tea`)
    expect(await read(ids.target)).toBe(`${paid === 'target' ? 'completed' : 'active'} 100: 1 juice`)
    // The register that merged them charges both as one ticket, but a part is already paid.
    const both = [...lines.source, ...lines.target]
    expect(await pay(ids.target, both)).toMatchObject({ paid_twice: true })
    // The money for both goes back, so the half that was not paid before must still be open.
    const open_one = paid === 'source' ? ids.target : ids.source
    expect(await read(open_one)).toMatch(/^active 100/)
  })

  test('a round for a ticket that was merged away is on the other one', async () => {
    const [ours, theirs] = [[some('tea')], [some('juice')]]
    const [source, target] = [await open(...ours), await open(...theirs)]
    await merge(target, source)
    // The line is found on the target by its id: one tea more, plus the cake and the juice that
    // was there, make 400.
    const { moved_to } = await save(source, ours, [more(ours[0]!, 2), some('cake')])
    expect(moved_to!.ticket.id).toBe(target)
    expect(await read(target)).toBe('active 400: 1 cake, 1 juice, 2 tea')
  })

  test('a payment for all of a ticket takes back what was split off meanwhile', async () => {
    const lines = [some('tea', 3), some('juice')]
    const [id, p_new_ticket_id] = [await open(...lines), randomUUID()]
    const p_moves = [{ id: lines[0]!.id, quantity: 2 }]
    await call('split_ticket', { p_ticket_id: id, p_moves, p_new_ticket_id })
    // Two of the 3 teas are on the new ticket, unpaid. The register charges the 3 it knew, so they
    // come back, and the emptied ticket is voided.
    await pay(id, lines)
    expect(await read(id)).toBe('completed 400: 1 juice, 3 tea')
    expect(await read(p_new_ticket_id)).toBe('voided 0: ')
  })

  test('what was split off and paid there is not paid again with the rest', async () => {
    const lines = [some('tea', 2)]
    const [id, p_new_ticket_id] = [await open(...lines), randomUUID()]
    const p_moves = [{ id: lines[0]!.id, quantity: 1 }]
    await call('split_ticket', { p_ticket_id: id, p_moves, p_new_ticket_id })
    // p_moves names no new_id here, so the line that the split created has to be read from the
    // database before it can be paid.
    const { data } = await owner.client
      .from('saved_order_items')
      .select()
      .eq('saved_order_id', p_new_ticket_id)
    await pay(p_new_ticket_id, data as unknown as Line[])
    // The payment covers 2 teas, of which one was paid on the split ticket, and a cake that was
    // not saved before. The payment counts as double, so the cake and the remaining tea end up
    // open.
    const charged = [...lines, some('cake')]
    expect(await pay(id, charged, randomUUID(), lines)).toMatchObject({ paid_twice: true })
    // The cake was served and then refunded.
    expect(await read(id)).toBe('active 200: 1 cake, 1 tea')
  })

  test('a part that is paid twice takes no equal dish from the table it was split off', async () => {
    const beers = some('beer', 3)
    const [table, part, new_id] = [await open(beers), randomUUID(), randomUUID()]
    // With new_id the register chooses the id of the split line itself and can charge it without
    // reading it first.
    const p_moves = [{ id: beers.id, quantity: 1, new_id }]
    await call('split_ticket', { p_ticket_id: table, p_moves, p_new_ticket_id: part })
    const theirs = [{ ...more(beers, 1), id: new_id }]
    expect(await pay(part, theirs)).toMatchObject({ paid_twice: false })
    // The table still has 2 equal beers that came from the same line. The second payment must not
    // be covered with one of them.
    expect(await pay(part, theirs)).toMatchObject({ paid_twice: true })
    expect([await read(table), await read(part)]).toEqual(['active 200: 2 beer', 'completed 100: 1 beer'])
  })

  test.each([
    { why: 'before a guest pays for one, that is paid twice', isLate: false },
    { why: 'while the rest is paid, nothing is paid twice', isLate: true },
  ])('when a soda is taken off a table $why', async ({ isLate }) => {
    const [sodas, plate] = [some('soda', 4), some('plate')]
    const [table, part, new_id] = [await open(sodas, plate), randomUUID(), randomUUID()]
    // Takes one soda off, starting from the count that the register knows at that moment.
    const takeOneOff = (count: number) =>
      save(table, [more(sodas, count), plate], [more(sodas, count - 1), plate])
    if (!isLate) await takeOneOff(4)
    const p_moves = [{ id: sodas.id, quantity: 1, new_id }]
    await call('split_ticket', { p_ticket_id: table, p_moves, p_new_ticket_id: part })
    await pay(part, [{ ...more(sodas, 1), id: new_id }])
    if (isLate) await takeOneOff(3)
    // In both cases the table holds 2 sodas and is charged for 3. If one came off before the
    // split, the missing soda is the one the guest paid, so it is paid twice. If one came off
    // after it, that soda is sold after all: 1 paid apart and 3 here are the 4 ordered.
    expect(await pay(table, [more(sodas, 3), plate])).toMatchObject({ paid_twice: !isLate })
  })

  test('what was split off and voided there is sold when its money is in', async () => {
    const lines = [some('tea', 2)]
    const [id, p_new_ticket_id] = [await open(...lines), randomUUID()]
    const p_moves = [{ id: lines[0]!.id, quantity: 1 }]
    await call('split_ticket', { p_ticket_id: id, p_moves, p_new_ticket_id })
    const ticket = { id: p_new_ticket_id, status: 'voided', void_reason_code: 'other' }
    // Sent without p_items or p_loaded, so the ticket is voided as it stands.
    await call('close_ticket', { p_ticket: ticket })
    const spiced = [{ ...lines[0]!, note: 'tea, hot' }]
    await save(id, lines, spiced)
    // The register charges both teas under the new note. One is still open and the other is
    // voided, not paid, so it comes back out of the void and nothing is paid twice.
    expect(await pay(id, spiced)).toMatchObject({ paid_twice: false })
    expect([await read(id), await read(p_new_ticket_id)]).toEqual(['completed 200: 2 tea, hot', 'voided 0: '])
  })

  describe('paid from a register that knew it last, and gone meanwhile', () => {
    /** Three units. One is split off, and two more are added to it. */
    async function openTwo() {
      // Afterwards `id` has 2 teas and `other` has 3, so 5 exist. `part` still shows the quantity
      // of 1 from before the addition, so the tests set its quantity with more().
      const tea = some('tea', 3)
      const [id, other] = [await open(tea), randomUUID()]
      const p_moves = [{ id: tea.id, quantity: 1 }]
      await call('split_ticket', { p_ticket_id: id, p_moves, p_new_ticket_id: other })
      const items = owner.client.from('saved_order_items').select('id, note, quantity, total_price')
      const part = (await items.eq('saved_order_id', other).throwOnError()).data![0] as Line
      await save(other, [part], [more(part, 3)])
      return { id, other, tea, part }
    }
    const cancel = (id: string, lines: Line[]) =>
      call('close_ticket', { p_ticket: { id, status: 'voided' }, p_items: lines, p_loaded: lines })

    test('what was taken off after a void is not taken from the void', async () => {
      const { id, other, tea, part } = await openTwo()
      // The register knew 3 teas and voids 3: the 2 that are here and the one split off, which
      // leaves 2 on the other ticket.
      await cancel(id, [tea])
      await save(other, [more(part, 2)], [some('juice')])
      // These 2 were taken off after the void, so the payment brings them back. The 3 voided teas
      // stay as they are, and 3 + 2 accounts for the 5.
      await pay(other, [more(part, 2)])
      expect([await read(id), await read(other)]).toEqual(['voided 300: 3 tea', 'completed 200: 2 tea'])
    })

    test('what was voided after others were taken off is', async () => {
      const { id, other, tea, part } = await openTwo()
      // One tea comes off first, and the 2 that remain are voided afterwards.
      await save(other, [more(part, 3)], [more(part, 2)])
      await cancel(other, [more(part, 2)])
      // Two of the 3 charged teas are here. The third comes from the later void, not from the tea
      // taken off before it, so one tea stays voided.
      await pay(id, [tea])
      expect([await read(id), await read(other)]).toEqual(['completed 300: 3 tea', 'voided 100: 1 tea'])
    })
  })

  test('what was paid on another ticket is paid twice, and takes no equal one that is open or was voided', async () => {
    const lines = [some('tea', 2)]
    const [source, id, other] = [await open(...lines), randomUUID(), randomUUID()]
    const splitOff = (p_ticket_id: string, line: Line, p_new_ticket_id: string) =>
      call('split_ticket', { p_ticket_id, p_moves: [{ id: line.id, quantity: 1 }], p_new_ticket_id })
    await splitOff(source, lines[0]!, id)
    const items = owner.client.from('saved_order_items').select('id, note, quantity, total_price')
    const loaded = (await items.eq('saved_order_id', id).throwOnError()).data as Line[]
    await call('close_ticket', { p_ticket: { id: source, status: 'voided', void_reason_code: 'other' } })
    // Adds a line that is also called tea, with its own id. Together with the tea voided on the
    // source, it is what the second payment could take by mistake.
    await save(id, loaded, [...loaded, some('tea', 4)])
    await splitOff(id, loaded[0]!, other)
    await pay(other, loaded)
    // The charged tea was paid on `other`. Neither the voided tea nor the 4 open ones may stand in
    // for it.
    expect(await pay(id, loaded)).toMatchObject({ paid_twice: true })
    expect(await Promise.all([source, id].map(read))).toEqual(['voided 100: 1 tea', 'active 400: 4 tea'])
  })

  test('what was paid on another ticket is paid twice, also when an equal one was voided', async () => {
    // Two equal lines with separate ids: the first gets voided, the second paid. Matching by note
    // and quantity would confuse them.
    const [voided, paid, juice] = [some('tea', 2), some('tea', 2), some('juice')]
    const [id, part, other] = [await open(voided, paid), randomUUID(), await open(juice)]
    const p_moves = [{ id: voided.id, quantity: 2 }]
    await call('split_ticket', { p_ticket_id: id, p_moves, p_new_ticket_id: part })
    await call('close_ticket', { p_ticket: { id: part, status: 'voided', void_reason_code: 'other' } })
    await merge(other, id)
    await pay(other, [juice, paid])
    expect(await pay(id, [paid])).toMatchObject({ paid_twice: true })
    expect(await Promise.all([id, part, other].map(read))).toEqual([
      'voided 0: ',
      'voided 200: 2 tea',
      'completed 300: 1 juice, 2 tea',
    ])
  })

  test('a part that was split off again elsewhere, and voided, is sold when it is paid, whatever was noted at the till', async () => {
    const tea = some('tea', 2)
    const [whole, part, again] = [await open(tea), randomUUID(), randomUUID()]
    const split = { p_ticket_id: whole, p_moves: [{ id: tea.id, quantity: 1 }], p_new_ticket_id: part }
    await call('split_ticket', split)
    const items = owner.client.from('saved_order_items').select('id, note, quantity, total_price')
    const loaded = (await items.eq('saved_order_id', part).throwOnError()).data as Line[]
    // The register had loaded 1 tea and charges 2, so the second was added at the till. The tea on
    // `part` stays there to be paid on its own.
    await pay(whole, [tea], randomUUID(), [more(tea, 1)])

    // This split is told late: `line` gives the line of 2 teas as that register knew it, although
    // the ticket is paid by now.
    const p_moves = [{ id: tea.id, quantity: 1, line: tea }]
    await call('split_ticket', { ...split, p_moves, p_new_ticket_id: again, p_change_id: randomUUID() })
    await call('close_ticket', { p_ticket: { id: again, status: 'voided', void_reason_code: 'other' } })
    await pay(part, [{ ...loaded[0]!, note: 'tea, hot' }], randomUUID(), loaded)
    expect(await Promise.all([whole, part, again].map(read))).toEqual([
      'completed 200: 2 tea',
      'completed 100: 1 tea, hot',
      'voided 0: ',
    ])
  })

  test('what came offline on a part of a ticket that was paid meanwhile is voided with that part', async () => {
    const [tea, cake, juice] = [some('tea', 2), some('cake', 2), some('juice', 3)]
    const [whole, other, part] = [await open(tea), await open(juice), randomUUID()]
    await pay(whole, [tea])

    // `late` is a function, so that each step gets its own change id. A shared one would make the
    // later steps look like repeats.
    const [one, late] = [{ ...more(tea, 1), id: randomUUID() }, () => ({ p_change_id: randomUUID() })]
    const p_moves = [{ id: tea.id, quantity: 1, new_id: one.id, line: tea }]
    // Both teas are already paid, so this late split must not take one away from the completed
    // ticket.
    await call('split_ticket', { p_ticket_id: whole, p_moves, p_new_ticket_id: part, ...late() })
    const { moved_to } = await save(part, [one], [one, cake], { ...late(), p_is_late: true })
    await merge(part, other, late())
    const lines = [one, cake, juice]
    const ticket = { id: part, status: 'voided', void_reason_code: 'other' }
    // The register voids a tea, 2 cakes and 3 juices. The tea remains sold on the paid ticket, and
    // the rest makes 500. The tickets that held the cakes and the juices end up empty.
    await call('close_ticket', { p_ticket: ticket, p_items: lines, p_loaded: lines, ...late() })
    expect(await Promise.all([whole, part, other, moved_to!.ticket.id].map(read))).toEqual([
      'completed 200: 2 tea',
      'voided 500: 2 cake, 3 juice',
      'voided 0: ',
      'voided 0: ',
    ])
  })

  test('a split whose answer was lost, and which was then made offline, is made once', async () => {
    const lines = [some('tea', 3)]
    const [p_ticket_id, p_new_ticket_id] = [await open(...lines), randomUUID()]
    const split = { p_ticket_id, p_new_ticket_id, p_moves: [{ id: lines[0]!.id, quantity: 1 }] }
    await call('split_ticket', split)
    // The first call had no change id, so the repeat cannot be recognised by that. The two have
    // the same new ticket id, and one tea is moved, not two.
    await call('split_ticket', { ...split, p_change_id: randomUUID() })
    expect([await read(p_ticket_id), await read(p_new_ticket_id)]).toEqual([
      'active 200: 2 tea',
      'active 100: 1 tea',
    ])
  })

  test('what was taken off at the till is off, also when it was split off and noted anew meanwhile', async () => {
    const lines = [some('tea', 4)]
    const [source, id, third] = [await open(...lines), randomUUID(), randomUUID()]
    const splitOff = async (ticket: string, line: string, quantity: number, into: string) => {
      const p_moves = [{ id: line, quantity }]
      await call('split_ticket', { p_ticket_id: ticket, p_moves, p_new_ticket_id: into })
      const items = owner.client.from('saved_order_items').select('id, note, quantity, total_price')
      return (await items.eq('saved_order_id', into).throwOnError()).data as Line[]
    }
    const loaded = await splitOff(source, lines[0]!.id, 3, id)
    const moved = await splitOff(id, loaded[0]!.id, 1, third)
    await save(third, moved, [{ ...moved[0]!, note: 'tea, hot' }])
    // Three teas were loaded and 2 are charged, so one is off. It is the one that went to the
    // third ticket, even under its new note, and the 2 teas that are still here are sold.
    await pay(id, [more(loaded[0]!, 2)], randomUUID(), loaded)
    expect(await Promise.all([source, id, third].map(read))).toEqual([
      'active 100: 1 tea',
      'completed 200: 2 tea',
      'voided 0: ',
    ])
  })

  test('merges of the same tickets from all sides at once do not block each other', async () => {
    const ids = await Promise.all(['a', 'b', 'c', 'd'].map((note) => open(some(note))))
    // Builds the 12 ordered pairs of 4 tickets, so each merge also runs in the opposite direction.
    // Merges that lock their two tickets in the order of the arguments could wait for each other.
    const pairs = ids.flatMap((one) => ids.flatMap((other) => (one === other ? [] : [[one, other]])))
    // Single merges may be refused when a ticket is already gone, so their results are not
    // checked. What counts is that one active ticket has the four lines.
    await Promise.allSettled(pairs.map(([one, other]) => merge(one!, other!)))
    const all = await Promise.all(ids.map(read))
    expect(all.filter((ticket) => ticket.startsWith('active'))).toEqual(['active 400: 1 a, 1 b, 1 c, 1 d'])
  })
})

describe('told late of one guest', () => {
  // Makes a fresh change id for each call, so that no step passes for a repeat of another.
  const late = () => ({ p_change_id: randomUUID() })

  /** A table, and a guest who pays a part of it separately. */
  async function splitOff(quantity: number, line: Line, ...others: Line[]) {
    const [table, part, new_id] = [await open(line, ...others), randomUUID(), randomUUID()]
    const p_moves = [{ id: line.id, quantity, new_id }]
    await call('split_ticket', { p_ticket_id: table, p_moves, p_new_ticket_id: part })
    return { table, part, theirs: { ...more(line, quantity), id: new_id } }
  }

  test.each([
    { why: 'taken off', left: [], apart: 1 },
    { why: 'taken off in part', left: [1], apart: 2 },
    { why: 'noted', left: [1], note: 'beer, cold', apart: 1 },
  ])('what was $why there, and is paid, leaves the beer of the table', async ({ left, note, apart }) => {
    // One beer more is opened than is split off, so the table keeps exactly one in each case.
    const { table, part, theirs } = await splitOff(apart, some('beer', apart + 1))
    await pay(part, [theirs])
    const items = left.map((quantity) => ({ ...more(theirs, quantity), note: note ?? theirs.note }))
    // The lines are paid, so this late change has nothing to act on. Following the shared origin
    // of the beers would take the last one off the table.
    await save(part, [theirs], items, { ...late(), p_is_late: true })
    expect(await read(table)).toBe('active 100: 1 beer')
  })

  test('a split of what is paid moves no beer of the table, and is paid twice when it is charged', async () => {
    const { table, part, theirs } = await splitOff(2, some('beer', 3))
    await pay(part, [{ ...theirs, note: 'beer, cold' }], randomUUID(), [theirs])
    const [again, new_id] = [randomUUID(), randomUUID()]
    // `line` carries the ticket and the note as the register knew them, since the paid line has
    // been renamed at the till.
    const p_moves = [{ id: theirs.id, quantity: 1, new_id, line: { ...theirs, saved_order_id: part } }]
    await call('split_ticket', { p_ticket_id: part, p_moves, p_new_ticket_id: again, ...late() })
    expect(await Promise.all([table, again].map(read))).toEqual(['active 100: 1 beer', 'voided 0: '])
    expect(await pay(again, [{ ...more(theirs, 1), id: new_id }])).toMatchObject({ paid_twice: true })
    expect(await read(table)).toBe('active 100: 1 beer')
  })

  test('a part that was paid with the table, under another note, is paid twice', async () => {
    const beers = some('beer', 3)
    const { table, part, theirs } = await splitOff(1, beers)
    const noted = { ...beers, note: 'beer, cold' }
    // The table charges 3 beers, one of which is on the other ticket. It comes back despite the
    // changed note, so the later payment for it has nothing left to sell.
    expect(await pay(table, [noted], randomUUID(), [beers])).toMatchObject({ paid_twice: false })
    expect(await pay(part, [theirs])).toMatchObject({ paid_twice: true })
    expect(await Promise.all([table, part].map(read))).toEqual(['completed 300: 3 beer, cold', 'voided 0: '])
  })

  test('one more for a table is on its bill, also when the line went to another guest meanwhile', async () => {
    const [beer, juice] = [some('beer'), some('juice')]
    const [table, part] = [await open(beer, juice), randomUUID()]
    const p_moves = [{ id: beer.id, quantity: 1 }]
    await call('split_ticket', { p_ticket_id: table, p_moves, p_new_ticket_id: part })
    // The only beer moved away with its line. The added one must not follow it to the other guest,
    // so the table gets a beer of its own again.
    await save(table, [beer, juice], [more(beer, 2), juice], { ...late(), p_is_late: true })
    expect(await Promise.all([table, part].map(read))).toEqual([
      'active 200: 1 beer, 1 juice',
      'active 100: 1 beer',
    ])
  })

  test('what was joined in a merge there, and noted here meanwhile, is paid with it', async () => {
    const [ours, theirs] = [some('tea', 2), some('tea')]
    const [target, source] = [await open(ours), await open(theirs)]
    await save(source, [theirs], [{ ...theirs, note: 'tea, hot' }])
    // p_joined tells that the register turned the two lines into one. It sends the joined line as
    // 3 teas, and the payment must cover the tea that was renamed before the merge arrived.
    await merge(target, source, { ...late(), p_joined: [{ line: theirs.id, into: ours.id }] })
    await pay(target, [more(ours, 3)])
    expect(await read(target)).toBe('completed 300: 3 tea')
  })
})

describe('a second payment', () => {
  // The id serves as client_txn_id here, as payment id in pay() and as reference in takeStock().
  // This is how the three messages about one payment find each other, in whatever order they come.
  const sell = (id: string, over: object = {}) =>
    owner.client
      .rpc('sync_offline_payment', {
        p_payment: { client_txn_id: id, reference: id, amount: 100, payment_method: 'cash', ...over },
        p_items: [],
      })
      .throwOnError()
  // Deducts one soda for the payment. The movement has its own random id, so it is tied to the
  // sale by p_reference_id.
  const takeStock = (id: string) =>
    owner.client
      .rpc('record_inventory_movement', {
        p_variation_id: soda,
        p_movement_type: 'sale_deduction',
        p_quantity_delta: -1,
        p_client_movement_id: randomUUID(),
        p_reference_type: 'sale',
        p_reference_id: id,
      })
      .throwOnError()
  const readStock = async () =>
    (await owner.client.from('pos_variations').select('stock_quantity').eq('id', soda).single()).data!
      .stock_quantity
  const readStatus = async (id: string) =>
    (await owner.client.from('payments').select('payment_status').eq('client_txn_id', id).single()).data!
      .payment_status

  test.each(['sale', 'stock', 'ticket'])('counts nowhere, whatever arrives last: the %s', async (last) => {
    const lines = [some('soda')]
    const id = await open(...lines)
    const [first, second] = [randomUUID(), randomUUID()]
    await sell(first)
    await pay(id, lines, first)
    // Read before anything of the second payment has arrived, so its deduction must leave no trace
    // in the end.
    const before = await readStock()
    const steps = {
      sale: sell,
      stock: takeStock,
      ticket: (payment: ReturnType<typeof randomUUID>) => pay(id, lines, payment),
    }
    // Keeps the steps other than `last` and adds `last` at index 3, so each runs once. For 'stock'
    // the order is sale, ticket, stock.
    for (const name of ['sale', 'stock', 'ticket', last].filter((one, index) => one !== last || index === 3))
      await steps[name as keyof typeof steps](second)
    // An older state of the sale arrives again.
    await sell(second, { payment_status: 'completed', updated_at: '2030-01-01T00:00:00Z' })
    expect([await readStatus(first), await readStatus(second)]).toEqual(['completed', 'Paid Twice'])
    expect(await readStock()).toBe(before)
    // Asking again with either payment id returns the verdict for that payment, and the first one
    // stays the valid one.
    expect(await pay(id, lines, first)).toMatchObject({ paid_twice: false })
    expect(await pay(id, lines, second)).toMatchObject({ paid_twice: true })
  })

  test('by phone, which comes after its ticket and is confirmed last, counts nowhere', async () => {
    const lines = [some('soda')]
    const [id, second] = [await open(...lines), randomUUID()]
    await pay(id, lines)
    await pay(id, lines, second)
    const before = await readStock()
    // The ticket already has two payments when this sale arrives, still unconfirmed. Its soda is
    // then deducted, and the confirmation comes last, as a plain update of the row.
    await sell(second, { payment_status: 'Pending' })
    await takeStock(second)
    const answer = { payment_status: 'completed', callback_status: 'Success' }
    await operator().from('payments').update(answer).eq('client_txn_id', second).throwOnError()
    // The update wrote 'completed', yet the payment has to be found as paid twice and the soda has
    // to be back in stock.
    expect(await readStatus(second)).toBe('Paid Twice')
    expect(await readStock()).toBe(before)
  })

  test('earns no points when they are booked after it was found', async () => {
    const add = async (table: string, row: object) =>
      (await owner.client.from(table).insert(row).select('id').single().throwOnError()).data!.id
    const lines = [some('soda')]
    const [id, second] = [await open(...lines), randomUUID()]
    await pay(id, lines)
    const { data } = await sell(second, { customer_id: await add('customers', { first_name: 'Cy' }) })
    // The payment is found to be a second one here, before the points are booked, so the booking
    // has to check for that itself.
    await pay(id, lines, second)
    const booked = await owner.client
      .rpc('accrue_loyalty_points', {
        p_payment_id: (data as unknown as { payment: { id: number } }).payment.id,
        p_points: 7,
        p_program_id: await add('loyalty_programs', {}),
        p_base_points: 7,
        p_bonus_points: 0,
      })
      .throwOnError()
    expect(booked.data).toMatchObject({ accrued: false })
  })
})
