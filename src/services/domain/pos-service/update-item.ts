import { readWaitingCounts, sendMovementsBefore } from '@/services/domain/payments/inventory-sync'
import { getLocalVariationStock } from '@/services/platform/database/stock'
import { isDeviceOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import type { CatalogItem } from '@/types/catalog'

import { dataOf, generateUUID } from '@/services/domain/shared/copies'
import { logFailure } from '@/utils/errors'
import { normalizeStockQuantity } from '@/utils/stock-quantity'
import type { ItemInput } from './create-item'
import { findLocalItem, getItemById } from './items'
import { type CatalogChange, changeLocally } from './local-changes'
import { showAlert } from '@/services/platform/device/alert'
import { upsertVariationRecipes } from './recipes'
import { moveStock } from './stock-moves'
import { toRecipeLinkSelection, toVariationRow } from './variations'

const keptFields = new Set([
  ...['id', 'user_id', 'created_at', 'updated_at', 'sync_status'],
  ...['category', 'variations', 'barcode', 'unit_id'],
])

/**
 * What is written, here and on the backend. A new variation has its id from the start, so that it is never
 * made twice.
 */
function prepareUpdate(itemId: string, changes: ItemInput, now: string) {
  const { stock_quantity, track_stock, user_id } = changes
  return {
    itemId,
    userId: user_id,
    item: {
      ...Object.fromEntries(Object.entries(changes).filter(([field]) => !keptFields.has(field))),
      ...(stock_quantity === undefined ? {} : { stock_quantity: normalizeStockQuantity(stock_quantity) }),
      track_stock: track_stock ?? true,
      tile_color: changes.tile_color || null,
      updated_at: now,
    },
    variations: (changes.variations ?? []).map(({ id, isNew = !id, ...variation }) => ({
      id: id || generateUUID(),
      isNew,
      fields: {
        ...toVariationRow(variation, track_stock, now),
        item_id: itemId,
        ...(isNew ? { user_id, created_at: now } : {}),
      },
      recipes: variation.recipes && toRecipeLinkSelection(variation.recipes),
    })),
  }
}

type ItemUpdate = ReturnType<typeof prepareUpdate>

/** A stock that was counted here and still waits goes along: beside the newer row it would look outdated. */
async function addWaitingStock({ variations }: ItemUpdate): Promise<void> {
  const counted = await readWaitingCounts()
  for (const { id, fields } of variations) {
    if (counted.has(id)) fields.stock_quantity ??= (await getLocalVariationStock(id))?.available
  }
}

async function sendUpdate({ itemId, userId, item, variations }: ItemUpdate): Promise<void> {
  for (const { id, isNew, fields } of variations) {
    if (!isNew && fields.stock_quantity !== undefined) await sendMovementsBefore(id)
  }
  dataOf(await supabase.from('pos_items').update(item).eq('id', itemId), 'Error updating item in Supabase:')
  for (const { id, isNew, fields, recipes } of variations) {
    const table = supabase.from('pos_variations')
    if (isNew) dataOf(await table.upsert({ ...fields, id }), 'Error inserting variation in Supabase:')
    else dataOf(await table.update(fields).eq('id', id), 'Error updating variation in Supabase:')
    if (recipes && userId) await upsertVariationRecipes(id, recipes, userId, fields.location_id)
  }
}

/** False when the backend did not take all of it. What it did take may be sent again. */
async function trySend(update: ItemUpdate): Promise<boolean> {
  try {
    await sendUpdate(update)
    return true
  } catch (error) {
    console.error('Error in online updateItem:', error)
    return false
  }
}

async function updateItemInLocalDb({ itemId, item, variations }: ItemUpdate, isSent: boolean) {
  const changes: CatalogChange[] = [
    { table: 'pos_items', ids: [itemId], fields: item },
    ...variations.map(
      ({ id, isNew, fields }) => ({ table: 'pos_variations', ids: [id], fields, isNew }) as const,
    ),
  ]
  try {
    await changeLocally(changes, isSent)
  } catch (error) {
    console.error('Error updating item in local database:', error)
    throw new Error(`Failed to update item in local database: ${error}`)
  }
}

/**
 * Offline, or when the backend refuses it, the change waits in the outbox; recipes then stay as they are.
 * Left out, `track_stock` becomes true and `tile_color` is cleared.
 */
export const updateItem = (itemId: string, changes: ItemInput): Promise<CatalogItem | null> =>
  logFailure('Error in updateItem:', async () => {
    const update = prepareUpdate(itemId, changes, new Date().toISOString())
    const isOnline = await isDeviceOnline()
    if (isOnline) await addWaitingStock(update)
    const isSent = isOnline && (await trySend(update))
    if (!isSent) {
      console.log(
        isOnline
          ? 'Falling back to local database for item update'
          : 'Offline mode: updating item in local database',
      )
    }
    await updateItemInLocalDb(update, isSent)
    await moveStock(changes.variations)
    if (!isSent && update.variations.some(({ recipes }) => recipes)) {
      showAlert('Recipes not saved', 'The item is saved, but its recipes can be changed only with a network.')
    }
    // Until the change is sent, the backend still answers the old item.
    return isSent ? getItemById(itemId) : findLocalItem(itemId)
  })
