import { useEffect } from 'react'

import { appEvents, type AppEvents } from '@/services/platform/events'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'

export function refreshLibrary(): void {
  for (const family of [queryKeys.items, queryKeys.categories, queryKeys.departments]) {
    void queryClient.invalidateQueries({ queryKey: family.all() })
  }
}

const EDITS = {
  ITEM_CREATED: '[LibraryTab] Item created event received, refreshing data',
  ITEM_UPDATED: '[LibraryTab] Item updated event received, refreshing data',
  CATEGORY_CREATED: '[LibraryTab] Category created event received, refreshing data',
  CATEGORY_UPDATED: '[LibraryTab] Category updated event received, refreshing data',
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
