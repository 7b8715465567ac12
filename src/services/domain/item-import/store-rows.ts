import { withSameFields } from '@/services/domain/pos-service/update-item'
import { retryWithoutAnswer } from '@/services/domain/shared/backend-reads'
import { supabase } from '@/services/platform/supabase'
import type { Json } from '@/types/database'
import { codeOf, isNoAnswer, reasonOf } from '@/utils/errors'

import { inBatches, type ItemBook } from './item-book'
import { isWithoutStock, toChanges, toNewItem } from './item-rows'
import { keyOf, type NameBook, type StoredItem } from './library'
import type { ImportedItem, MappedRow, RowFailure } from './row-mapping'

export interface ImportResults {
  success: number
  failed: number
  total: number
  /** First the rows that cannot be read, since the summary shows only some. */
  failedItems: RowFailure[]
  /** Those that the catalog has already: neither a success nor a failure. */
  existingItems: string[]
  /** Of the successes, those that count their stock and have none. */
  withoutStock: number
  categoriesCreated: number
  departmentsCreated: number
  /** What else the summary tells, in sentences. */
  notes: string[]
}

export interface ImportProgress {
  done: number
  total: number
}

interface Destination {
  /** The import's id on the backend. */
  run: string
  locationId: string
  items: ItemBook
  categories: NameBook
  departments: NameBook
}

type NewItem = ReturnType<typeof toNewItem> & { item: ImportedItem }
type Changes = ReturnType<typeof toChanges>

/** Nothing more can be stored: there is no connection, or another register has begun an import. */
export const isCutOff = (error: unknown) => isNoAnswer(error) || codeOf(error) === '55006'

/** Another category may have the same name. */
const isIn = (category: StoredItem['category'] | undefined, name = '') =>
  category?.is_active === true && keyOf(category.name) === keyOf(name)

const EXISTS = Symbol('in the catalog')

/** Why a row was refused; null when it is stored. */
type Outcomes = Map<ImportedItem, string | typeof EXISTS | null>

/** All in one step or, when the backend refuses that, one by one. Throws when it is cut off. */
async function send(added: readonly NewItem[], destination: Destination, outcomes: Outcomes): Promise<void> {
  const { run, items } = destination
  if (added.length === 0) return
  const rows = {
    // Items that replace others become active together, when all are there.
    p_items: withSameFields(added.map(({ row }) => ({ ...row, is_active: !items.isReplacing }))) as Json[],
    p_variations: withSameFields(added.flatMap(({ variations }) => variations)) as Json[],
    p_run: run,
  }
  try {
    await retryWithoutAnswer(() => supabase.rpc('add_items', rows).throwOnError())
  } catch (error) {
    if (isCutOff(error)) throw error
    if (added.length === 1) outcomes.set(added[0]!.item, reasonOf(error, 'Failed to create item'))
    else for (const one of added) await send([one], destination, outcomes)
    return
  }
  for (const { item, row } of added) {
    items.replacement.p_new_ids.push(row.id)
    items.note(item)
    outcomes.set(item, null)
  }
}

async function storeBatch(batch: readonly MappedRow[], destination: Destination, outcomes: Outcomes) {
  const { locationId, items, categories, departments } = destination
  const { p_new_ids, p_items, p_variations } = items.replacement
  const added: NewItem[] = []
  const newVariations: Changes['newVariations'] = []
  for (const { item } of batch) {
    if (!item) continue
    try {
      if (items.has(item)) {
        items.note(item)
        outcomes.set(item, EXISTS)
        continue
      }
      const stored = items.findStored(item)
      const place = {
        user_id: item.user_id,
        location_id: locationId,
        category_id: isIn(stored?.category, item.categoryName)
          ? undefined
          : await categories.idOf(item.categoryName),
        department_id: await departments.idOf(item.departmentName),
      }
      if (!stored) {
        added.push({ item, ...toNewItem(item, place) })
        continue
      }
      const changes = toChanges(item, stored, place, items.codesTakenFrom(stored))
      newVariations.push(...changes.newVariations)
      p_items.push(...changes.items)
      p_variations.push(...changes.variations)
      if (!stored.is_active) p_new_ids.push(stored.id)
      items.note(item)
      outcomes.set(item, null)
    } catch (error) {
      if (isCutOff(error)) throw error
      outcomes.set(item, reasonOf(error, 'Failed to create item'))
    }
  }
  await send(added, destination, outcomes)
  if (newVariations.length > 0) {
    await retryWithoutAnswer(() => supabase.from('pos_variations').upsert(newVariations).throwOnError())
  }
}

/**
 * Sends many rows at once, because each request takes its time. When the connection is lost, the rest fail at once.
 * Items that replace others are of no use in part: then it throws.
 */
export async function storeRows(
  rows: readonly MappedRow[],
  destination: Destination,
  onProgress?: (progress: ImportProgress) => void,
): Promise<ImportResults> {
  const { items, categories, departments } = destination
  const total = rows.length
  const outcomes: Outcomes = new Map()
  let cutOff: string | null = null
  let done = 0
  for (const batch of inBatches(rows)) {
    onProgress?.({ done, total })
    await storeBatch(batch, destination, outcomes).catch((error) => {
      if (items.isReplacing) throw error
      cutOff = reasonOf(error)
    })
    if (cutOff) break
    done += batch.length
  }
  onProgress?.({ done: total, total })
  const refused = rows.flatMap(({ item }) => {
    if (!item) return []
    const reason = outcomes.has(item) ? outcomes.get(item) : cutOff
    return typeof reason === 'string' ? { name: item.name, reason } : []
  })
  const failedItems = [...rows.flatMap(({ failure }) => failure ?? []), ...refused]
  const listThoseThat = (outcome: typeof EXISTS | null) =>
    [...outcomes].flatMap(([item, own]) => (own === outcome ? item : []))
  const stored = listThoseThat(null)
  return {
    success: stored.length,
    failed: failedItems.length,
    total,
    failedItems,
    existingItems: listThoseThat(EXISTS).map(({ name }) => name),
    withoutStock: stored.filter((item) => isWithoutStock(item, items.findStored(item))).length,
    categoriesCreated: categories.countCreated(),
    departmentsCreated: departments.countCreated(),
    notes: [],
  }
}
