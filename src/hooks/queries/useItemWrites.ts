/*
 * Creates, changes, activates, deactivates and deletes items through the shared write hook. Writes
 * of a single item correct the cached lists from the answer or from what the caller passed, and
 * some also state beforehand what becomes of the item's detail entry. The bulk change of category
 * leaves the lists to the refresh. All of them refresh both items and categories.
 */
import { createItem } from '@/services/domain/pos-service/create-item'
import {
  activateItem,
  deleteItem,
  softDeleteItem,
  updateItemCategoryBulk,
} from '@/services/domain/pos-service/item-changes'
import { updateItem } from '@/services/domain/pos-service/update-item'
import { appEvents } from '@/services/platform/events'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import type { CatalogItem } from '@/types/catalog'

import { dropFromLists, showInLists } from './shown-lists'
import { merging, orFail, type RecordEdit, removing, useWrite } from './useWrite'

const { categories, items } = queryKeys

/** Categories count their items. */
const itemsAndCounts = [items.all(), categories.all()]

export const useCreateItem = (success?: string) =>
  useWrite({
    write: createItem,
    onDone(item) {
      showInLists(items.lists(), item)
      // Sent after the lists are corrected, so a listener that reads the cache does not find their
      // earlier state.
      appEvents.emit('ITEM_CREATED')
    },
    refresh: itemsAndCounts,
    success,
  })

export const useUpdateItem = () =>
  useWrite({
    // Not repeated: without an answer it waits in the outbox anyway.
    write: ({ id, edit }: RecordEdit<typeof updateItem>) => updateItem(id, edit),
    // Only the fields in `edit.changed` are handed over for the merge, not the whole edit.
    anticipate: ({ id, edit }) => [merging(items.detail(id), edit.changed)],
    onDone(saved, { id }) {
      queryClient.setQueryData(items.detail(id), saved)
      // An update can end without a saved item. The lists are then left as they are.
      if (saved) showInLists(items.lists(), saved)
    },
    refresh: itemsAndCounts,
    success: 'Item updated successfully',
    failure: 'Failed to update item',
  })

export const useDeleteItem = () =>
  useWrite({
    write: deleteItem,
    isRepeatable: true,
    anticipate: (id) => [removing(items.detail(id))],
    onDone: (_, id) => dropFromLists(items.lists(), id),
    refresh: itemsAndCounts,
    success: 'Item deleted successfully',
    failure: 'Failed to delete item',
  })

export const useSoftDeleteItem = () =>
  useWrite({
    write: softDeleteItem,
    isRepeatable: true,
    // The record still exists after this, so its detail is marked inactive and not removed as for
    // a delete. The lists drop the item in both cases.
    anticipate: (id) => [merging(items.detail(id), { is_active: false })],
    onDone: (_, id) => dropFromLists(items.lists(), id),
    refresh: itemsAndCounts,
    success: 'Item deactivated successfully',
    failure: 'Failed to deactivate item',
  })

/**
 * Takes the whole item although only the id is sent. The answer is not used: the row for the lists
 * is the caller's item with `is_active` set, and the message depends on its category.
 */
export const useActivateItem = () =>
  useWrite({
    write: ({ id }: CatalogItem) => activateItem(id),
    isRepeatable: true,
    onDone: (_, item) => showInLists(items.lists(), { ...item, is_active: true }),
    refresh: itemsAndCounts,
    success: (_, { category_id }) =>
      category_id ? 'Item activated' : 'Item activated. Give it a category to find it at the checkout.',
    failure: 'Failed to activate item',
  })

interface CategoryAssignment {
  categoryId: string | null
  itemIdsToAssign: string[]
  itemIdsToUnassign: string[]
}

export function useBulkUpdateItemCategory() {
  const failure = 'Failed to update item categories'
  return useWrite({
    write: ({ categoryId, itemIdsToAssign, itemIdsToUnassign }: CategoryAssignment) =>
      orFail(updateItemCategoryBulk(categoryId, itemIdsToAssign, itemIdsToUnassign), failure),
    refresh: itemsAndCounts,
    // Both directions count as updates: 3 items assigned and 2 unassigned give "5 items updated
    // successfully".
    success: (_, { itemIdsToAssign, itemIdsToUnassign }) =>
      `${itemIdsToAssign.length + itemIdsToUnassign.length} items updated successfully`,
    failure,
  })
}
