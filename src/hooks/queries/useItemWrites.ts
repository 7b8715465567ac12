import { createItem } from '@/services/domain/pos-service/create-item'
import {
  deleteItem,
  softDeleteItem,
  updateItemCategoryBulk,
} from '@/services/domain/pos-service/item-changes'
import { updateItem } from '@/services/domain/pos-service/update-item'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import type { CatalogItem } from '@/types/catalog'

import { merging, orFail, type RecordEdit, removing, useWrite } from './useWrite'

const { categories, items } = queryKeys

/** Categories count their items. */
const itemsAndCounts = [items.all(), categories.all()]

export const useCreateItem = () =>
  useWrite({
    write: createItem,
    onDone: (item) => queryClient.setQueryData(items.detail(item.id), item),
    refresh: (item) => (item.category_id ? itemsAndCounts : [items.all()]),
    success: 'Item created successfully',
    failure: 'Failed to create item',
  })

/** Every plain list shows the change at once; a paged one waits for its refetch. */
function showInLists(saved: CatalogItem) {
  queryClient.setQueriesData({ queryKey: items.lists() }, (list: unknown) =>
    Array.isArray(list)
      ? list.map((row: CatalogItem) => (row.id === saved.id ? { ...row, ...saved } : row))
      : undefined,
  )
}

export const useUpdateItem = () =>
  useWrite({
    // Not repeated: without an answer it waits in the outbox anyway.
    write: ({ id, edit }: RecordEdit<typeof updateItem>) => updateItem(id, edit),
    anticipate: ({ id, edit }) => [merging(items.detail(id), edit.changed)],
    onDone(saved, { id }) {
      queryClient.setQueryData(items.detail(id), saved)
      if (saved) showInLists(saved)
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
    refresh: itemsAndCounts,
    success: 'Item deleted successfully',
    failure: 'Failed to delete item',
  })

export const useSoftDeleteItem = () =>
  useWrite({
    write: softDeleteItem,
    isRepeatable: true,
    anticipate: (id) => [merging(items.detail(id), { is_active: false })],
    refresh: itemsAndCounts,
    success: 'Item deactivated successfully',
    failure: 'Failed to deactivate item',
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
    success: (_, { itemIdsToAssign, itemIdsToUnassign }) =>
      `${itemIdsToAssign.length + itemIdsToUnassign.length} items updated successfully`,
    failure,
  })
}
