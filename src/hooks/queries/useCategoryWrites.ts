import {
  createCategory,
  deleteCategory,
  updateCategory,
} from '@/services/domain/pos-service/category-changes'
import { softDeleteItemsBulk, updateItemCategoryBulk } from '@/services/domain/pos-service/item-changes'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import type { Category } from '@/types/catalog'

import { type Change, merging, orFail, removing, useWrite } from './useWrite'

const { categories, items } = queryKeys

const keep = (category: Category) => void queryClient.setQueryData(categories.detail(category.id), category)

export const useCreateCategory = () =>
  useWrite({
    write: createCategory,
    onDone: keep,
    refresh: [categories.all()],
    success: 'Category created successfully',
    failure: 'Failed to create category',
  })

export const useUpdateCategory = () =>
  useWrite({
    write: ({ id, data }: Change<typeof updateCategory>) => updateCategory(id, data),
    isRepeatable: true,
    anticipate: ({ id, data }) => [merging(categories.detail(id), data)],
    onDone: keep,
    refresh: (_, { id }) => [categories.all(), items.byCategory(id)],
    success: 'Category updated successfully',
    failure: 'Failed to update category',
  })

export const useDeleteCategory = () =>
  useWrite({
    write: deleteCategory,
    isRepeatable: true,
    anticipate: (id) => [removing(categories.detail(id))],
    refresh: (_, id) => [categories.all(), items.byCategory(id)],
    success: 'Category deleted successfully',
    failure: 'Failed to delete category',
  })

/** Moves items to another category, or with null to none. */
export const useBulkUpdateItemCategory = () =>
  useWrite({
    write: ({ targetCategoryId, itemIds }: { targetCategoryId: string | null; itemIds: string[] }) =>
      orFail(updateItemCategoryBulk(targetCategoryId, itemIds, []), 'Failed to transfer items'),
    refresh: [categories.all(), items.all()],
    success: 'Items transferred successfully',
    failure: 'Failed to transfer items',
  })

export const useBulkSoftDeleteItems = () =>
  useWrite({
    write: (itemIds: string[]) => orFail(softDeleteItemsBulk(itemIds), 'Failed to deactivate items'),
    refresh: [categories.all(), items.all()],
    success: 'Items deactivated successfully',
    failure: 'Failed to deactivate items',
  })
