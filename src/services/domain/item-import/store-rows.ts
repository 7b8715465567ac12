import {
  getEffectiveVariationTrackStock,
  creationTimeOf,
  type VariationInput,
} from '@/services/domain/pos-service/variations'
import { retryWithoutAnswer } from '@/services/domain/shared/backend-reads'
import { supabase } from '@/services/platform/supabase'
import type { Json } from '@/types/database'
import { codeOf, isNoAnswer, reasonOf } from '@/utils/errors'
import { uuidOf } from '@/utils/uuid-of'

import { inBatches, type ItemBook } from './item-book'
import type { NameBook } from './library'
import type { ImportedItem, MappedRow, RowFailure } from './row-mapping'

export interface ImportResults {
  success: number
  failed: number
  total: number
  /** In the order of the file. */
  failedItems: RowFailure[]
  /** Those that the catalog has already: neither a success nor a failure. */
  existingItems: string[]
  /** Of the successes, those that count their stock and have none. */
  withoutStock: number
  categoriesCreated: number
  departmentsCreated: number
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

interface NewItem {
  id: string
  item: ImportedItem
  row: object
  variations: object[]
}

/** Nothing more can be stored: there is no connection, or another register has begun an import. */
export const isCutOff = (error: unknown) => isNoAnswer(error) || codeOf(error) === '55006'

const EXISTS = Symbol('in the catalog')

/** Why a row was refused; null when it is stored. */
type Outcomes = Map<ImportedItem, string | typeof EXISTS | null>

function variationsOf(item: ImportedItem) {
  const { price, barcode, track_stock, variations } = item
  const variationInputs: VariationInput[] =
    variations.length > 0 ? variations : [{ name: 'Regular', price, barcode, is_default: true }]
  return variationInputs.map((variation) => ({
    name: variation.name,
    price: variation.price,
    barcode: variation.barcode ?? null,
    stock_quantity: variation.stock_quantity ?? item.stock_quantity,
    track_stock: getEffectiveVariationTrackStock(track_stock, variation.track_stock),
    is_default: variation.is_default,
  }))
}

const isWithoutStock = (item: ImportedItem) =>
  variationsOf(item).every(({ track_stock, stock_quantity }) => track_stock && !stock_quantity)

async function toNewItem(item: ImportedItem, id: string, destination: Destination): Promise<NewItem> {
  const { locationId: location_id, items, categories, departments } = destination
  const { categoryName, departmentName, variations: _, barcode = null, description = null, ...fields } = item
  const variations = variationsOf(item)
  const row = {
    ...fields,
    id,
    location_id,
    description,
    // Items that replace others become active together, when all are there.
    is_active: items.replacedIds.length === 0,
    category_id: (await categories.idOf(categoryName)) ?? null,
    department_id: (await departments.idOf(departmentName)) ?? null,
    // Scanned, a variation's code picks that variation, and the item's own code asks which one.
    barcode: variations.some((variation) => variation.barcode === barcode) ? null : barcode,
  }
  const rows = variations.map((variation, index) => ({
    id: uuidOf(`${id}:${index}`),
    item_id: id,
    location_id,
    user_id: item.user_id,
    created_at: creationTimeOf(index),
    ...variation,
  }))
  return { id, item, row, variations: rows }
}

/** All in one step or, when the backend refuses that, one by one. Throws when it is cut off. */
async function send(added: readonly NewItem[], destination: Destination, outcomes: Outcomes): Promise<void> {
  const { run, items } = destination
  if (added.length === 0) return
  const rows = {
    p_items: added.map(({ row }) => row) as Json[],
    p_variations: added.flatMap(({ variations }) => variations) as Json[],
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
  for (const { item, id } of added) {
    items.noteStored(item, id)
    outcomes.set(item, null)
  }
}

async function storeBatch(batch: readonly MappedRow[], destination: Destination, outcomes: Outcomes) {
  const { items } = destination
  const added: NewItem[] = []
  for (const { item } of batch) {
    if (!item) continue
    try {
      const entry = items.assignId(item)
      if (!entry) outcomes.set(item, EXISTS)
      else if (!entry.isStored) added.push(await toNewItem(item, entry.id, destination))
      else {
        items.noteStored(item, entry.id)
        outcomes.set(item, null)
      }
    } catch (error) {
      if (isCutOff(error)) throw error
      outcomes.set(item, reasonOf(error, 'Failed to create item'))
    }
  }
  await send(added, destination, outcomes)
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
  const total = rows.length
  const outcomes: Outcomes = new Map()
  let cutOff: string | null = null
  let done = 0
  for (const batch of inBatches(rows)) {
    onProgress?.({ done, total })
    await storeBatch(batch, destination, outcomes).catch((error) => {
      if (destination.items.replacedIds.length > 0) throw error
      cutOff = reasonOf(error)
    })
    if (cutOff) break
    done += batch.length
  }
  onProgress?.({ done: total, total })
  const failedItems = rows.flatMap(({ item, failure }) => {
    if (failure) return failure
    const reason = outcomes.has(item) ? outcomes.get(item) : cutOff
    return typeof reason === 'string' ? { name: item.name, reason } : []
  })
  const listThoseThat = (outcome: typeof EXISTS | null) =>
    [...outcomes].flatMap(([item, own]) => (own === outcome ? item : []))
  const stored = listThoseThat(null)
  return {
    success: stored.length,
    failed: failedItems.length,
    total,
    failedItems,
    existingItems: listThoseThat(EXISTS).map(({ name }) => name),
    withoutStock: stored.filter(isWithoutStock).length,
    categoriesCreated: destination.categories.countCreated(),
    departmentsCreated: destination.departments.countCreated(),
  }
}
