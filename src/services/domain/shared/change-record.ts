import { checkIfTableExists } from '@/services/platform/database/engine'
import { columnsOf, deleteRow, type Row, updateRow } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import { appEvents } from '@/services/platform/events'
import { supabase } from '@/services/platform/supabase'
import type { Database, Json } from '@/types/database'
import { type Edit, listChangesBetween } from '@/utils/changes'
import { isGone } from '@/utils/errors'
import { labelOfField, wordsOfValue } from '@/utils/field-words'

import { replaceCopies } from './scope'

type Tables = Database['public']['Tables']

/** `of` is the column with the record's id, `id` the one that identifies an entry. */
const lists = {
  pos_tax_items: { of: 'tax_id', id: 'item_id' },
  pos_modifier_options: { of: 'group_id', id: 'id' },
  pos_item_modifier_groups: { of: 'item_id', id: 'group_id' },
  pos_variation_recipes: { of: 'variation_id', id: 'recipe_id' },
  pos_variations: { of: 'item_id', id: 'id' },
} as const

type ListTable = keyof typeof lists

/**
 * The whole list as it was loaded and as it was changed; undefined where it was not. A field that the loaded entries
 * lack, such as their order, is written for all.
 */
type ListEdit<List extends ListTable> = {
  [Side in 'loaded' | 'changed']?: readonly Partial<Tables[List]['Row']>[]
}

interface Outcome<Table extends keyof Tables, List extends ListTable> {
  record: Tables[Table]['Row']
  /** The lists that were edited, as they are now. */
  lists: { [Name in List]: Tables[Name]['Row'][] }
}

interface Answer {
  replaced: { of?: string | null; field: string; was: unknown; now: unknown }[]
  /** The ids of changed entries that somebody else has removed. */
  missing: string[]
}

// What somebody else had done to the same fields

function describeReplaced({ of, field, was, now }: Answer['replaced'][number]): string {
  const name = of ? `${of}: ${labelOfField(field)}` : labelOfField(field)
  const [before, after] = [wordsOfValue(field, was), wordsOfValue(field, now)]
  return before && after
    ? `${name} was changed to ${before} by somebody else meanwhile. It is now ${after}.`
    : `${name} was changed by somebody else meanwhile. It is now as you have saved it.`
}

// The change

/** The backend is up to date already. So a copy that cannot be changed is only logged. */
async function changeCopy(table: string, id: string, toChanges: (columns: Set<string>) => Row | null) {
  if (!(await checkIfTableExists(table))) return
  await writeTransaction(async (tx) => {
    const changes = toChanges(await columnsOf(tx, table))
    await (changes ? updateRow(tx, table, id, changes) : deleteRow(tx, table, id))
  }).catch((error) => console.warn(`The copy of ${table} ${id} stays as it was:`, error))
}

/** For a record that was deleted elsewhere: it must not be offered without a network. */
const forgetCopy = (table: string, id: string) =>
  changeCopy(table, id, (columns) => (columns.has('is_active') ? { is_active: 0 } : null))

type ListEdits<List extends ListTable> = { [Name in List]: ListEdit<Name> }

const entriesOf = <List extends ListTable>(listEdits: ListEdits<List>) =>
  Object.entries(listEdits) as [ListTable, { [Side in 'loaded' | 'changed']?: object[] }][]

/** `changeRecord` for a caller that updates the copies on this device itself. */
export async function sendEdit<Table extends keyof Tables, List extends ListTable = never>(
  table: Table,
  id: string,
  { changed, loaded }: Edit<Tables[Table]['Update']>,
  listEdits = {} as ListEdits<List>,
): Promise<Outcome<Table, List>> {
  const edits = entriesOf(listEdits)
  const changes = edits.map(([list, edit]) => {
    const idOf = (entry: object) => String((entry as Row)[lists[list].id])
    return [list, listChangesBetween(edit.loaded ?? [], edit.changed ?? [], idOf)]
  })
  const { data, error } = await supabase.rpc('change_record', {
    p_table: table,
    p_id: id,
    p_changed: changed as Json,
    p_loaded: loaded as Json,
    p_lists: Object.fromEntries(changes) as Json,
  })
  if (isGone(error)) await forgetCopy(table, id)
  if (error) throw error

  const answer = data as unknown as Outcome<Table, List> & Answer
  const missing = edits
    .flatMap(([, edit]) => (edit.loaded ?? []) as Row[])
    .filter((entry) => entry.name && answer.missing.includes(String(entry.id)))
    .map(({ name }) => `${String(name)} was removed by somebody else meanwhile.`)
  const notices = [...answer.replaced.map(describeReplaced), ...missing]
  if (notices.length > 0) appEvents.emit('STAFF_NOTICE', notices.join('\n'))
  return answer
}

/**
 * Writes only what an edit has changed of a record and of its lists, all or nothing. So two people's edits of one
 * record both stand. Where both changed the same field, this edit wins, and the staff is told what it has replaced.
 * Throws for a deleted record: see `isGone`. Also updates the copies on this device. Needs the backend.
 */
export async function changeRecord<Table extends keyof Tables, List extends ListTable = never>(
  table: Table,
  id: string,
  edit: Edit<Tables[Table]['Update']>,
  listEdits = {} as ListEdits<List>,
): Promise<Outcome<Table, List>> {
  const answer = await sendEdit(table, id, edit, listEdits)
  // Only the edited fields: the copy may have newer values in others, such as the stock.
  const written = Object.keys(edit.changed).map((field) => [field, (answer.record as Row)[field]])
  await changeCopy(table, id, () => Object.fromEntries(written))
  for (const [list] of entriesOf(listEdits)) {
    const entries = answer.lists[list as List] as { id: string }[]
    const ofRecord = { where: `${lists[list].of} = ?`, values: [id] }
    if (await checkIfTableExists(list)) await replaceCopies(list, entries, ofRecord, 'synced')
  }
  return answer
}
