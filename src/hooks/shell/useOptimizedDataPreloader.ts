/*
 * Runs the startup load or refresh for one user and location and makes its progress visible. The
 * services receive a request with a report callback, and each report goes both to the shared data
 * store and to this hook's own state. The stale refresh takes another path: it asks the store how
 * fresh each list is and invalidates queries, without reporting progress.
 */
import { useState } from 'react'

import { preloadStartupData, refreshStartupData } from '@/services/app/startup/preload'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { useAuthStore } from '@/store/useAuthStore'
import { usePOSDataStore } from '@/store/usePOSDataStore'

/**
 * A report that reaches this number counts as complete: 9 is still loading, 10 is done.
 */
const TOTAL_STEPS = 10

export interface PreloadProgress {
  step: string
  progress: number
  total: number
  isComplete: boolean
  error?: string
}

const beginWith = (step: string): PreloadProgress => ({
  step,
  progress: 0,
  total: TOTAL_STEPS,
  isComplete: false,
})

/** Reads the lists again that are too old. */
async function refreshStaleData(userId?: string | null): Promise<void> {
  // The keys double as the dataset names that the store is asked about. Only the root for units
  // depends on the user.
  const roots = {
    items: queryKeys.items.all(),
    categories: queryKeys.categories.all(),
    departments: queryKeys.departments.all(),
    units: queryKeys.units.all(userId),
    discounts: queryKeys.discounts.all(),
  }
  const { getDataFreshness } = usePOSDataStore.getState()
  const stale = (Object.keys(roots) as (keyof typeof roots)[]).filter(
    (dataset) => getDataFreshness(dataset) === 'stale',
  )
  if (stale.length === 0) {
    console.log('[OptimizedDataPreloader] No stale data to refresh')
    return
  }
  console.log(`[OptimizedDataPreloader] Refreshing stale data: ${stale.join(', ')}`)
  // Invalidating a root matches the queries whose keys begin with it and refetches those in use.
  // Awaiting each call takes the lists one after another instead of all at once.
  for (const dataset of stale) await queryClient.invalidateQueries({ queryKey: roots[dataset] })
}

/** Loads what a register needs to open, for one user and location, and tells how far it is. */
export function useOptimizedDataPreloader(requestedUserId?: string | null, locationId?: string | null) {
  const signedInUserId = useAuthStore((state) => state.user?.id)
  const isInitialDataLoaded = usePOSDataStore((state) => state.isInitialDataLoaded)
  const [progress, setProgress] = useState(() => beginWith('Initializing...'))
  // A user passed in takes precedence; the signed-in one fills in when none is given.
  const userId = requestedUserId || signedInUserId

  const request = {
    userId,
    locationId,
    // Without a number the step text changes and the count stays: at 4, a report of a step alone
    // remains at 4. The count is read from the store at the time of the call, since one render's
    // copy would be outdated during a long load. Leaving out the error clears an earlier one,
    // because the whole state is replaced.
    report(step: string, reached?: number, error?: string) {
      const { dataLoadingProgress, updateLoadingProgress } = usePOSDataStore.getState()
      const number = reached ?? dataLoadingProgress
      updateLoadingProgress(number, step)
      setProgress({
        step,
        progress: number,
        total: TOTAL_STEPS,
        isComplete: number >= TOTAL_STEPS,
        error,
      })
    },
  }
  const preloadData = () => preloadStartupData(request)

  return {
    progress,
    isInitialDataLoaded,
    preloadData,
    // The hook's own progress returns to 0 without an error before the load starts, so an old
    // failure is not shown during the new attempt.
    retryPreload() {
      setProgress(beginWith('Retrying...'))
      return preloadData()
    },
    preloadDataWithRefresh: () => refreshStartupData(request),
    refreshStaleData: () => refreshStaleData(userId),
  }
}
