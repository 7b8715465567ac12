/*
 * Creates, changes and deletes discounts, and keeps two places in the cache in step: the detail
 * entry of a discount and the list of active ones for the current location. Each hook takes the
 * key of that list while rendering and uses it in its callbacks. The refresh afterwards covers all
 * discount entries, including lists of other locations.
 */
import { discountService } from '@/services/domain/discount-service'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import type { Discount } from '@/types/catalog'

import { useCatalogScope } from './catalog-list'
import { merging, type RecordEdit, useWrite } from './useWrite'

const { discounts } = queryKeys

/**
 * Calls a hook itself, so it has to run during render and not inside write or onDone.
 */
const useActiveKey = () => discounts.active(useCatalogScope().locationId)

export function useCreateDiscount() {
  const activeKey = useActiveKey()
  return useWrite({
    write: (fields: Parameters<typeof discountService.createDiscount>[0]) =>
      discountService.createDiscount(fields),
    // Puts the new discount in front, once: if a read has already brought it, the list stays as it
    // is.
    onDone: (made) =>
      queryClient.setQueryData<Discount[]>(activeKey, (list = []) =>
        list.some(({ id }) => id === made.id) ? list : [made, ...list],
      ),
    refresh: [discounts.all()],
    success: 'Discount created successfully',
    failure: 'Failed to create discount',
  })
}

export function useUpdateDiscount() {
  const activeKey = useActiveKey()
  return useWrite({
    write: ({ id, edit }: RecordEdit<typeof discountService.updateDiscount>) =>
      discountService.updateDiscount(id, edit),
    isRepeatable: true,
    anticipate({ id, edit }) {
      // The edit carries no finished display text, so a placeholder stands there until the saved
      // record arrives.
      const shown = { ...edit.changed, displayValue: 'Updating...' }
      // The list row and the detail entry get the same fields, so both show the edit alike.
      const change = (list: Discount[]) => list.map((row) => (row.id === id ? { ...row, ...shown } : row))
      return [merging(discounts.detail(id), shown), { key: activeKey, change }]
    },
    // The saved record replaces the row whole, which also removes the placeholder. A list that is
    // not cached stays uncached.
    onDone(saved) {
      queryClient.setQueryData(discounts.detail(saved.id), saved)
      queryClient.setQueryData<Discount[]>(activeKey, (list) =>
        list?.map((row) => (row.id === saved.id ? saved : row)),
      )
    },
    refresh: [discounts.all()],
    success: 'Discount updated successfully',
    failure: 'Failed to update discount',
  })
}

export function useDeleteDiscount() {
  const activeKey = useActiveKey()
  // Nothing is anticipated here, so the discount stays visible until the service has answered.
  return useWrite({
    write: (id: string) => discountService.deleteDiscount(id),
    isRepeatable: true,
    // The row leaves the active list, but a cached detail is kept and marked inactive, so a screen
    // that still shows it has data. Where nothing is cached, undefined is returned and no entry is
    // made.
    onDone(_, id) {
      queryClient.setQueryData<Discount[]>(activeKey, (list) => list?.filter((row) => row.id !== id))
      queryClient.setQueryData<Discount>(discounts.detail(id), (row) => row && { ...row, is_active: false })
    },
    refresh: [discounts.all()],
    success: 'Discount deleted successfully',
    failure: 'Failed to delete discount',
  })
}
