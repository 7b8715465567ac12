import { readAll } from '@/services/domain/shared/backend-reads'
import { supabase } from '@/services/platform/supabase'
import { counted } from '@/utils/counted'
import { RefusedError } from '@/utils/errors'

import {
  CategoryInUseError,
  deleteCategory,
  deleteEmptyCategory,
  refuseWithSubcategories,
} from './category-changes'
import { deleteItem, softDeleteItemsBulk, updateItemCategoryBulk } from './item-changes'

/**
 * What happens to the items of a deleted category. "none" is for a category that looked empty: active items in it stop
 * the deletion. `shown` is how many active items the user was asked about.
 */
export type ItemsFate =
  | { kind: 'none' }
  | { kind: 'deactivate' | 'delete'; shown: number }
  | { kind: 'transfer'; targetId: string | null }

/** Inactive ones too. */
const listItems = (categoryId: string) =>
  readAll(() => supabase.from('pos_items').select('id, is_active').eq('category_id', categoryId))

const idsOf = (items: { id: string }[]) => items.map(({ id }) => id)

const DELETED_AT_ONCE = 8

async function deleteItems(ids: string[], onProgress?: (share: number) => void) {
  for (let done = 0; done < ids.length; done += DELETED_AT_ONCE) {
    onProgress?.(done / ids.length)
    await Promise.all(ids.slice(done, done + DELETED_AT_ONCE).map(deleteItem))
  }
}

/**
 * Empties a category and deletes it; backend only. It refuses before it changes anything, and after a failure it can be
 * run again. An item that was ever sold is deactivated instead of deleted.
 */
export async function removeCategory(id: string, fate: ItemsFate, onProgress?: (share: number) => void) {
  let [items] = await Promise.all([listItems(id), refuseWithSubcategories(id)])
  if (items.length === 0) return deleteEmptyCategory(id)
  const active = items.filter(({ is_active }) => is_active)

  if (fate.kind === 'none' && active.length > 0) throw new CategoryInUseError(active.length, 'items')
  if ('shown' in fate && active.length > fate.shown) {
    const now = `The category has ${counted(active.length, 'item')} by now, not ${fate.shown}.`
    throw new RefusedError(`${now} Look at them before you delete it.`)
  }
  if (fate.kind === 'deactivate' && !(await softDeleteItemsBulk(idsOf(active)))) {
    throw new Error('Failed to deactivate items')
  }
  if (fate.kind === 'delete') {
    await deleteItems(idsOf(items), onProgress)
    items = await listItems(id)
  }

  const targetId = fate.kind === 'transfer' ? fate.targetId : null
  if (!(await updateItemCategoryBulk(targetId, idsOf(items), []))) throw new Error('Failed to transfer items')
  await deleteCategory(id)
}
