/*
 * Holds the choice between grid and list, reads it from the device's storage on a tablet and
 * writes it back on each toggle. Until the read has ended, `isViewModeLoaded` is false there.
 */
import { useEffect, useState } from 'react'

import { asyncStore } from '@/services/platform/device/async-store'

import type { ViewMode } from './library/CatalogItemRow'

const KEY = '@pos_view_mode'

/**
 * Nothing stored, or an unknown word, fails this test and leaves the grid.
 */
const isViewMode = (stored: string | null): stored is ViewMode => stored === 'grid' || stored === 'list'

/** How the library shows its items: one choice for the device, and always a list on a phone. */
export function useViewMode(isTablet: boolean) {
  const [chosen, setChosen] = useState<ViewMode>('grid')
  // Set after a failed read too, so whoever waits for it is not held up for good.
  const [isRead, setRead] = useState(false)

  useEffect(() => {
    if (!isTablet) return
    asyncStore
      .getItem(KEY)
      .then((stored) => isViewMode(stored) && setChosen(stored))
      .catch((error) => console.error('[POS] Error loading view mode from storage:', error))
      .finally(() => setRead(true))
  }, [isTablet])

  return {
    viewMode: isTablet ? chosen : 'list',
    isViewModeLoaded: isRead || !isTablet,
    toggleViewMode() {
      const next = chosen === 'grid' ? 'list' : 'grid'
      // The screen changes without waiting for the storage. If saving fails, the error is logged
      // and the new mode stays on screen.
      setChosen(next)
      asyncStore
        .setItem(KEY, next)
        .catch((error) => console.error('[POS] Error saving view mode to storage:', error))
    },
  } as const
}
