/*
 * Creates, changes and deletes categories, and moves or deactivates items in bulk. Each hook hands
 * useWrite a service call, the cache keys to refresh and, for some, a change to show before the
 * answer. What the service returns is then put into the cached detail and lists, so these agree
 * with the write before the refresh has finished. Removing a category with items also reports its
 * progress.
 */
import { useState } from 'react'

import { showToast } from '@/services/domain/app-functions'
import {
  createCategory,
  deleteCategory,
  updateCategory,
} from '@/services/domain/pos-service/category-changes'
import { type ItemsFate, removeCategory } from '@/services/domain/pos-service/category-removal'
import { softDeleteItemsBulk, updateItemCategoryBulk } from '@/services/domain/pos-service/item-changes'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import type { Category } from '@/types/catalog'

import { dropFromLists, showInLists } from './shown-lists'
import { merging, orFail, type RecordEdit, removing, useWrite } from './useWrite'

const { categories, items } = queryKeys

/**
 * Shared by create and update. The saved record replaces the detail entry as a whole, so nothing
 * of an anticipated edit is left over from before the answer.
 */
function keep(category: Category) {
  queryClient.setQueryData(categories.detail(category.id), category)
  showInLists(categories.lists(), category)
}

/** `isQuiet` is for a screen that tells the outcome in an alert of its own. */
const toasts = (isQuiet: boolean, success: string, failure: string) => (isQuiet ? {} : { success, failure })

/**
 * A quiet caller loses only the two messages; the cache is updated and refreshed all the same.
 */
export const useCreateCategory = ({ isQuiet = false } = {}) =>
  useWrite({
    write: createCategory,
    onDone: keep,
    refresh: [categories.all()],
    ...toasts(isQuiet, 'Category created successfully', 'Failed to create category'),
  })

export const useUpdateCategory = ({ isQuiet = false } = {}) =>
  useWrite({
    write: ({ id, edit }: RecordEdit<typeof updateCategory>) => updateCategory(id, edit),
    isRepeatable: true,
    // Only the changed fields are merged into the detail entry ahead of the answer. The lists wait
    // for onDone.
    anticipate: ({ id, edit }) => [merging(categories.detail(id), edit.changed)],
    onDone: keep,
    // The items listed under this category are refreshed as well, found by the id that was passed
    // in.
    refresh: (_, { id }) => [categories.all(), items.byCategory(id)],
    ...toasts(isQuiet, 'Category updated successfully', 'Failed to update category'),
  })

export const useDeleteCategory = ({ isQuiet = false } = {}) =>
  useWrite({
    write: deleteCategory,
    isRepeatable: true,
    // The detail entry goes before the answer, but the row leaves the lists only in onDone.
    anticipate: (id) => [removing(categories.detail(id))],
    // The id comes from the input, as the result of a deletion is not used.
    onDone: (_, id) => dropFromLists(categories.lists(), id),
    refresh: (_, id) => [categories.all(), items.byCategory(id)],
    ...toasts(isQuiet, 'Category deleted successfully', 'Failed to delete category'),
  })

/** Deletes a category that may hold items. `progress` runs from 0 to 1 while they are deleted one by one. */
export function useRemoveCategory() {
  const [progress, setProgress] = useState(0)
  // One set of keys for both outcomes, since a removal that stops halfway may have changed items
  // and categories too.
  const stale = [categories.all(), items.all()]
  const removal = useWrite({
    write({ id, fate }: { id: string; fate: ItemsFate }) {
      // Without this reset a second removal would begin at the last value of the first, for
      // example at 1.
      setProgress(0)
      return removeCategory(id, fate, setProgress)
    },
    // A transfer or a deactivation gets a toast of its own besides the success message below. For
    // any other fate only the category leaves the lists.
    onDone(_, { id, fate }) {
      dropFromLists(categories.lists(), id)
      if (fate.kind === 'transfer') showToast('Items transferred successfully')
      if (fate.kind === 'deactivate') showToast('Items deactivated successfully')
    },
    // The steps before the one that failed stay done.
    onFailed: () => stale.forEach((queryKey) => void queryClient.invalidateQueries({ queryKey })),
    refresh: stale,
    // No toast of a failure: it would lie over the alert that says why.
    success: 'Category deleted successfully',
  })
  return { ...removal, progress }
}

/** Moves items to another category, or with null to none. */
export const useBulkUpdateItemCategory = () =>
  useWrite({
    // The ids may come from several categories, so all categories and items are refreshed rather
    // than one category's.
    write: ({ targetCategoryId, itemIds }: { targetCategoryId: string | null; itemIds: string[] }) =>
      orFail(updateItemCategoryBulk(targetCategoryId, itemIds, []), 'Failed to transfer items'),
    refresh: [categories.all(), items.all()],
    success: 'Items transferred successfully',
    failure: 'Failed to transfer items',
  })

/**
 * Categories are refreshed along with the items because their cached lists may carry counts.
 */
export const useBulkSoftDeleteItems = () =>
  useWrite({
    write: (itemIds: string[]) => orFail(softDeleteItemsBulk(itemIds), 'Failed to deactivate items'),
    refresh: [categories.all(), items.all()],
    success: 'Items deactivated successfully',
    failure: 'Failed to deactivate items',
  })
