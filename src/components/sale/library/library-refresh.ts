import { useEffect } from 'react'

import { appEvents, type AppEvents } from '@/services/platform/events'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'

export function refreshLibrary(): void {
  for (const family of [queryKeys.items, queryKeys.categories, queryKeys.departments]) {
    void queryClient.invalidateQueries({ queryKey: family.all() })
  }
}

export const ITEM_CREATED_EVENT = 'ITEM_CREATED'
export const ITEM_UPDATED_EVENT = 'ITEM_UPDATED'
export const CATEGORY_CREATED_EVENT = 'CATEGORY_CREATED'
export const CATEGORY_UPDATED_EVENT = 'CATEGORY_UPDATED'

const EDITS = {
  [ITEM_CREATED_EVENT]: '[LibraryTab] Item created event received, refreshing data',
  [ITEM_UPDATED_EVENT]: '[LibraryTab] Item updated event received, refreshing data',
  [CATEGORY_CREATED_EVENT]: '[LibraryTab] Category created event received, refreshing data',
  [CATEGORY_UPDATED_EVENT]: '[LibraryTab] Category updated event received, refreshing data',
} satisfies Partial<Record<keyof AppEvents, string>>

/** What is edited on other screens is for sale at once. */
export function useCatalogEdits(): void {
  useEffect(() => {
    const stops = Object.entries(EDITS).map(([event, message]) =>
      appEvents.on(event as keyof typeof EDITS, () => {
        console.log(message)
        refreshLibrary()
      }),
    )
    return () => stops.forEach((stop) => stop())
  }, [])
}
