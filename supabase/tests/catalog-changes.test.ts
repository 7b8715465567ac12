/*
 * Tests catalog_changes, which takes a cursor and answers with the changes since then and the next
 * cursor. Two owners use the same connection, and actAs decides whose rows the following queries
 * concern. Each test first asks for a current cursor, so changes made by earlier tests do not
 * disturb it.
 */
import type { PGlite } from '@electric-sql/pglite'

import { createDatabase } from '@test/database'

const [ADA, BEN] = ['00000000-0000-4000-8000-00000000000a', '00000000-0000-4000-8000-00000000000b']
const HERE = '00000000-0000-4000-8000-000000000001'
const [SODA, TEA] = ['00000000-0000-4000-9000-000000000001', '00000000-0000-4000-9000-000000000002']

let pg: PGlite

interface Answer {
  next: string
  items?: { id: string; price: number }[]
  gone?: string[]
}

/**
 * The claims and the role stay set for the session until the next call.
 */
const actAs = (account: string) =>
  pg.exec(`set request.jwt.claims = '{"sub": "${account}"}'; set role authenticated`)

async function ask(since: string | null): Promise<Answer> {
  const { rows } = await pg.query<{ answer: Answer }>('select catalog_changes($1, $2) as answer', [
    HERE,
    since,
  ])
  return rows[0]!.answer
}

/**
 * Missing lists count as empty, so an answer with nothing but next looks like one without changes
 * here.
 */
const idsOf = ({ items = [], gone = [] }: Answer) => [items.map(({ id }) => id).sort(), gone]

beforeAll(async () => {
  pg = await createDatabase()
  await actAs(ADA)
  await pg.exec(`
    insert into pos_items (id, name, location_id) values ('${SODA}', 'Soda', '${HERE}'), ('${TEA}', 'Tea', '${HERE}');
    insert into pos_variations (item_id) select id from pos_items`)
})
afterAll(() => pg.close())

test('a change whose transaction ends after a later one is told by the next answer, and no other again', async () => {
  const [history, seen] = (await ask(null)).next.split(' ')
  // This is the first transaction number not yet given out, so the update of the soda gets it and
  // the tea the one after.
  const first = Number(seen!.split(':')[1])
  // Changes of one transaction have consecutive numbers.
  await pg.exec(`update pos_items set price = 1 where id = '${SODA}'`)
  await pg.exec(`update pos_items set price = 2 where id = '${TEA}'`)
  const whileFirstRan = `${history} ${first}:${first + 2}:${first}`
  // If first is 100, the cursor 100:102:100 has seen everything below 102 except 100, which was
  // still running. Only the soda is told.
  expect(idsOf(await ask(whileFirstRan))).toEqual([[SODA], []])
  expect(idsOf(await ask(`${history} ${first}:${first}:`))).toEqual([[SODA, TEA], []])
  expect(idsOf(await ask((await ask(null)).next))).toEqual([[], []])
})

test('after the database was restored, only a whole read will do', async () => {
  const { next } = await ask(null)
  // The leading number stands for the history. With another one, the answer holds neither items
  // nor gone.
  expect(Object.keys(await ask(next.replace(/^\d+/, '1')))).toEqual(['next'])
})

test('nobody is told of another owner’s rows, and their log is closed', async () => {
  const { next } = await ask(null)
  await pg.exec(`update pos_items set price = 3 where id = '${SODA}'`)
  await actAs(BEN)
  expect(idsOf(await ask(next))).toEqual([[], []])
  await expect(pg.query('select * from private.catalog_log')).rejects.toThrow('permission denied')
  await actAs(ADA)
  // The same cursor still tells Ada of the soda, so Ben's empty answer was not due to a lost
  // change.
  expect(idsOf(await ask(next))).toEqual([[SODA], []])
})
