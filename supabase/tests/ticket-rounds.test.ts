import { randomUUID } from 'node:crypto'

import { signUpOwner } from '@test/backend'
import { createDatabase } from '@test/database'

const aLine = (quantity: number, id: string = randomUUID()) => ({ id, quantity, total_price: 0 })

test('each round names the one before it at its location, whatever other businesses order meanwhile', async () => {
  const [one, other] = [await signUpOwner(), await signUpOwner()]
  const [hall, terrace] = [randomUUID(), randomUUID()]
  const order = ({ client }: typeof one, location_id: string) =>
    client
      .rpc('save_ticket_with_items', { p_ticket: { id: randomUUID(), location_id }, p_items: [aLine(1)] })
      .throwOnError()
  // At once, as several waiters do
  await Promise.all([hall, terrace, hall, hall].flatMap((place) => [order(one, place), order(other, place)]))
  const rounds = one.client.from('ticket_rounds').select('id, previous_id').eq('location_id', hall)
  const { data } = await rounds.order('id').throwOnError()
  expect(data).toHaveLength(3)
  expect(data!.map(({ previous_id }) => previous_id)).toEqual([0, data![0]!.id, data![1]!.id])
})

test('what an older register sends again, since no answer came, is ordered once', async () => {
  const { client } = await signUpOwner()
  const [id, first, second] = [randomUUID(), randomUUID(), randomUUID()]
  const [soda, soup] = [aLine(2), aLine(1)]
  const save = (p_change_id: string, p_items: object[], p_earlier_ids: string[]) =>
    client
      .rpc('save_ticket_with_items', { p_ticket: { id }, p_items, p_change_id, p_earlier_ids })
      .throwOnError()
  await save(first, [soda], [])
  await save(second, [aLine(3, soda.id), soup], [first])
  const { data } = await client.from('ticket_rounds').select('is_first, lines').order('id').throwOnError()
  expect(data).toMatchObject([
    { is_first: true, lines: [{ id: soda.id, quantity: 2, before: null }] },
    {
      is_first: false,
      lines: [
        { id: soda.id, quantity: 3, before: { quantity: 2 } },
        { id: soup.id, before: null },
      ],
    },
  ])
})

test('a round that cannot be noted refuses no save, and leaves a warning', async () => {
  const pg = await createDatabase()
  const owner = randomUUID()
  await pg.query('select set_config($1, $2, false)', ['request.jwt.claims', JSON.stringify({ sub: owner })])
  await pg.exec('alter table ticket_rounds add check (false)')
  const ticket = { id: randomUUID(), ticket_name: 'Hall' }
  const warnings: string[] = []
  await pg.query('select save_ticket_with_items($1, $2)', [ticket, [aLine(1)]], {
    onNotice: ({ message }) => warnings.push(message ?? ''),
  })
  const { rows } = await pg.query('select ticket_name from saved_orders')
  expect(rows).toEqual([{ ticket_name: 'Hall' }])
  expect(warnings).toEqual([expect.stringContaining(`of ticket ${ticket.id}`)])
  await pg.close()
})
