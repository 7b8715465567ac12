import { readWaitingCounts, sendMovementsBefore } from '@/services/domain/payments/inventory-sync'
import { changeRecord, sendEdit } from '@/services/domain/shared/change-record'
import { getCurrentUserId } from '@/services/platform/database/records'
import { getLocalVariationStock } from '@/services/platform/database/stock'
import { isDeviceOnline } from '@/services/platform/online'
import { isRefusal } from '@/services/platform/sending'
import type { CatalogItem } from '@/types/catalog'
import type { Database } from '@/types/database'
import { type Edit, type ListChanges, listChangesBetween, NO_EDIT } from '@/utils/changes'
import { logFailure, reasonOf } from '@/utils/errors'

import { findLocalItem, getItemById } from './items'
import { type CatalogChange, changeLocally } from './local-changes'
import { NO_NETWORK, type RecipeLinkSelection, tellRecipesNotSaved } from './recipes'
import { moveStock, type VariationMove } from './stock-moves'
import { creationTimeOf } from './variations'

type Tables = Database['public']['Tables']

/** The fields of a variation that a form knows. */
export type VariationEntry = Tables['pos_variations']['Update'] & { id: string }

interface RecipeEdit {
  variationId: string
  loaded: RecipeLinkSelection
  changed: RecipeLinkSelection
}

export interface ItemEdit extends Edit<Tables['pos_items']['Update']> {
  /** All variations that the form was opened with, and all that it has now. Those that are gone are deactivated. */
  variations?: { loaded: VariationEntry[]; changed: VariationEntry[] }
  recipes?: RecipeEdit[]
  /** What was received or lost. */
  stockMoves?: VariationMove[]
}

type VariationChanges = ListChanges<VariationEntry>

function findVariationChanges({ loaded, changed }: NonNullable<ItemEdit['variations']>): VariationChanges {
  const changes = listChangesBetween(loaded, changed, ({ id }) => id)
  const off = { is_active: false, is_default: false }
  const removed = changes.removed.map((id) => ({ id, loaded: {}, changed: off }))
  const added = changes.added.map((row, index) => ({ ...row, created_at: creationTimeOf(index) }))
  return { ...changes, added, changed: [...changes.changed, ...removed], removed: [] }
}

/** All new rows of one request have the same columns: what one of them lacks is empty. */
export function withSameFields<Entry extends object>(entries: Entry[]): Entry[] {
  const fields = new Set(entries.flatMap(Object.keys)) as Set<keyof Entry>
  return entries.map(
    (entry) => Object.fromEntries([...fields].map((field) => [field, entry[field] ?? null])) as Entry,
  )
}

/**
 * A count of the stock that waits to be sent goes along with the edit. Sent later, it would look older than the edited
 * row.
 */
async function addWaitingStock({ changed }: VariationChanges): Promise<void> {
  const counted = await readWaitingCounts()
  for (const { id, changed: fields } of changed) {
    if (counted.has(id)) fields.stock_quantity ??= (await getLocalVariationStock(id))?.available
  }
}

async function sendItem(itemId: string, edit: ItemEdit, { added, changed }: VariationChanges) {
  for (const { id, changed: fields } of changed) {
    if (fields.stock_quantity !== undefined) await sendMovementsBefore(id)
  }
  const named = (id: string) => edit.variations?.loaded.find((one) => one.id === id)?.name
  await sendEdit('pos_items', itemId, edit, {
    pos_variations: {
      loaded: changed.map(({ id, loaded }) => ({ name: named(id), ...loaded, id })),
      changed: [
        ...changed.map(({ id, changed: fields }) => ({ name: named(id), ...fields, id })),
        ...withSameFields(added),
      ],
    },
  })
}

/** False when the change has to wait. Throws what the backend refuses, for the form to show. */
async function trySend(...update: Parameters<typeof sendItem>): Promise<boolean> {
  if (!(await isDeviceOnline())) return false
  await addWaitingStock(update[2])
  try {
    await sendItem(...update)
    return true
  } catch (error) {
    if (isRefusal(error)) throw error
    console.error('The item waits in the outbox:', error)
    return false
  }
}

async function changeHere(itemId: string, edit: ItemEdit, variations: VariationChanges, isSent: boolean) {
  const updated_at = new Date().toISOString()
  const user_id = variations.added.length > 0 ? await getCurrentUserId() : null
  const changes: CatalogChange[] = [
    { table: 'pos_items', ids: [itemId], fields: edit.changed, loaded: edit.loaded },
    // The item's id marks this as an edit: a stock alone looks like one that a sale has left, which is never sent.
    ...variations.changed.map(({ id, changed, loaded }): CatalogChange => ({
      table: 'pos_variations',
      ids: [id],
      loaded,
      fields: { ...changed, item_id: itemId },
    })),
    ...variations.added.map((row): CatalogChange => ({
      table: 'pos_variations',
      ids: [row.id],
      isNew: true,
      fields: { ...row, item_id: itemId, user_id },
    })),
  ]
  const real = changes.filter(({ fields }) => Object.keys(fields).length > 0)
  try {
    await changeLocally(
      real.map((change) => ({ ...change, fields: { ...change.fields, updated_at } })),
      isSent,
    )
  } catch (error) {
    throw new Error(`Failed to update item in local database: ${reasonOf(error)}`, { cause: error })
  }
}

export async function changeRecipes(recipes: RecipeEdit[], isOnline: boolean) {
  let trouble: unknown = isOnline ? null : NO_NETWORK
  await Promise.all(
    (isOnline ? recipes : []).map(({ variationId, ...links }) =>
      changeRecord('pos_variations', variationId, NO_EDIT, { pos_variation_recipes: links }).catch(
        (error) => (trouble = error),
      ),
    ),
  )
  if (trouble && recipes.length > 0) tellRecipesNotSaved(trouble)
}

/**
 * Writes what was changed of an item and its variations, all or nothing, and nothing else. Offline, the change waits in
 * the outbox; recipes then stay as they are.
 */
export const updateItem = (itemId: string, edit: ItemEdit): Promise<CatalogItem | null> =>
  logFailure('Error in updateItem:', async () => {
    const variations = findVariationChanges(edit.variations ?? { loaded: [], changed: [] })
    // The item's own stock follows that of its variations.
    const { stock_quantity: _, ...fields } = edit.changed
    const areGoodsAlone =
      Object.keys(fields).length + variations.changed.length + variations.added.length === 0
    // Goods that arrive without other changes can be sold at once: booking them does not wait for the backend.
    const moving = areGoodsAlone ? moveStock(edit.stockMoves) : null
    const [isSent] = await Promise.all([trySend(itemId, edit, variations), moving])
    await changeHere(itemId, edit, variations, isSent)
    await Promise.all([moving ?? moveStock(edit.stockMoves), changeRecipes(edit.recipes ?? [], isSent)])
    // From this device: over a slow line, the form would stay open for another answer.
    return (await findLocalItem(itemId)) ?? getItemById(itemId)
  })
