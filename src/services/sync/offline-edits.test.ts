/*
 * Edits records offline, changes or deletes them on the backend meanwhile, and then sends the
 * outbox. Each test checks two sides: what the backend holds afterwards, and what the staff is
 * told through the event 'EDIT_GIVEN_UP'. The first group runs the same three cases for four
 * tables; the last two tests deal with single fields of an item that the backend cannot take.
 */
import { openShop, signInNewOwner } from '@test/owner-session'

import { cacheRows } from '@/services/domain/shared/catalog-copies'
import { executeSelectQuery } from '@/services/platform/database/engine'
import { updateRecord } from '@/services/platform/database/records'
import { randomUUID } from '@/services/platform/device/random'
import { appEvents } from '@/services/platform/events'
import { supabase } from '@/services/platform/supabase'

import { sendOutbox } from './send-outbox'

/**
 * Collects the texts of the event. The listener is added once and keeps hold of this array, so it
 * is emptied in place before each test.
 */
const told: string[] = []

beforeAll(async () => {
  await signInNewOwner()
  openShop()
  appEvents.on('EDIT_GIVEN_UP', (text) => told.push(text))
})
beforeEach(() => {
  told.length = 0
  jest.spyOn(console, 'error').mockImplementation()
})

/**
 * `mine` is the edit made here. `theirs` changes the same field elsewhere, so the two collide.
 * `beside` changes another field, so both must survive.
 */
const ENTITIES = [
  {
    table: 'pos_categories',
    row: { name: 'Tea' },
    mine: { name: 'Teas' },
    theirs: { name: 'Hot' },
    beside: { description: 'Black' },
  },
  {
    table: 'pos_units',
    row: { name: 'Crate', abbreviation: 'cr' },
    mine: { name: 'Crates' },
    theirs: { name: 'Box' },
    beside: { abbreviation: 'bx' },
  },
  {
    table: 'customers',
    row: { first_name: 'Neema' },
    mine: { first_name: 'Nema' },
    theirs: { first_name: 'Ema' },
    beside: { city: 'Moshi' },
  },
  {
    table: 'pos_items',
    row: { name: 'Soda', price: 5 },
    mine: { price: 6 },
    theirs: { price: 7 },
    beside: { name: 'Cola' },
  },
] as const

describe.each(ENTITIES)('an offline edit in $table', ({ table, row, mine, theirs, beside }) => {
  // The cast only quiets the types, as the queries of four tables have no common one. At run time
  // the real table is used.
  const rows = () => supabase.from(table as 'pos_items')

  /** A record that was edited here offline, an hour before what `change` does to it elsewhere. */
  async function editOffline(fields: object = mine) {
    const id = randomUUID()
    const { data } = await rows()
      .insert({ id, ...row } as never)
      .select()
      .single()
      .throwOnError()
    // The copy is stored as 'synced', so the device knows the record as the backend had it before
    // the edit.
    await cacheRows(table, [data], 'synced')
    const updated_at = new Date(Date.now() - 3_600_000).toISOString()
    // The whole row is passed, also the fields that did not change. For a unit that includes the
    // abbreviation 'cr', which must not overwrite the 'bx' set elsewhere. The time lies an hour
    // back, so a change made on the backend now is the later one.
    await updateRecord(table, id, { ...row, ...fields, updated_at })
    return {
      change: (there: object) => rows().update(there).eq('id', id).throwOnError(),
      remove: () => rows().delete().eq('id', id).throwOnError(),
      read: async () => (await rows().select().eq('id', id).single()).data,
    }
  }

  test('leaves alone what was changed elsewhere meanwhile', async () => {
    const record = await editOffline()
    await record.change(beside)
    expect(await sendOutbox([table])).toMatchObject({ completed: 1 })
    expect(await record.read()).toMatchObject({ ...mine, ...beside })
    // Nothing was lost, so the staff must not be bothered.
    expect(told).toEqual([])
  })

  test('gives way to a later change of the same field, and the staff hears of it', async () => {
    const record = await editOffline()
    await record.change(theirs)
    expect(await sendOutbox([table])).toMatchObject({ superseded: 1 })
    expect(await record.read()).toMatchObject(theirs)
    // The text names the record and the field with the value that was lost, so that somebody can
    // enter it again.
    expect(told).toEqual([expect.stringMatching(/^\w+: [\w ]+\. It was changed later/)])
    expect(told[0]).toContain(String(Object.values(mine)[0]))
  })

  test('of a record that was deleted elsewhere is told, not reported as sent', async () => {
    const record = await editOffline()
    await record.remove()
    // One run is enough: a record that is gone is reported at once, without the five tries that a
    // refused edit gets.
    expect(await sendOutbox([table])).toMatchObject({ completed: 0, failed: 1 })
    expect(told).toEqual([expect.stringContaining('It was deleted meanwhile.')])
  })
})

test('an item moved offline into a category that is gone keeps its new price, and the staff hears what to choose', async () => {
  const id = randomUUID()
  const { data } = await supabase
    .from('pos_items')
    .insert({ id, name: 'Soda', price: 5 })
    .select()
    .single()
    .throwOnError()
  await cacheRows('pos_items', [data], 'synced')
  // No category has this random id. The edit must not fail as a whole because of it: the price of
  // 6 is stored, the category becomes empty, and the change counts as completed.
  await updateRecord('pos_items', id, { price: 6, category_id: randomUUID() })
  expect(await sendOutbox(['pos_items'])).toMatchObject({ completed: 1 })
  expect(told).toEqual(['Soda: Category. What was chosen has been deleted. Please choose again.'])
  const stored = await supabase.from('pos_items').select().eq('id', id).single()
  expect(stored.data).toMatchObject({ price: 6, category_id: null })
})

test('what is refused for good is told after the last try', async () => {
  const id = randomUUID()
  const { data } = await supabase
    .from('pos_items')
    .insert({ id, name: 'Soda' })
    .select()
    .single()
    .throwOnError()
  await cacheRows('pos_items', [data], 'synced')
  // A price that is no number is refused in each run.
  await updateRecord('pos_items', id, { price: 'six' })
  for (let run = 0; run < 5; run++) {
    // Checked before each of the five runs, so the text can only come from the fifth. Telling it
    // earlier would ask the staff to repeat an edit that is still being tried.
    expect(told).toEqual([])
    await sendOutbox(['pos_items'])
  }
  expect(told).toEqual(['Soda: Price six. The backend does not accept it. Please make it again.'])
  // The edit stays in the queue as 'failed' after the staff has been told.
  expect(await executeSelectQuery('SELECT status FROM sync_queue WHERE record_id = ?', [id])).toEqual([
    { status: 'failed' },
  ])
})
