import { useCallback, useState } from 'react'

import { listPreloadSteps, type PreloadRoute } from '@/services/app/route-prefetches'
import { queryClient } from '@/services/platform/query-client'
import { useAuthStore } from '@/store/useAuthStore'
import { useCurrentLocation } from '@/store/useLocationStore'
import { messageOf } from '@/utils/errors'

interface PreloadStatus {
  isLoading: boolean
  isComplete: boolean
  /** In percent. */
  progress: number
  error?: string
}

interface Preload {
  route: PreloadRoute
  /** Changes nothing: every preload runs in the background. */
  priority?: 'low' | 'normal' | 'high'
}

const idle: PreloadStatus = { isLoading: false, isComplete: false, progress: 0 }

/** Fills the query cache for an area of the app before it is opened. */
export function useRoutePreloader() {
  const userId = useAuthStore((state) => state.user?.id)
  const locationId = useCurrentLocation()?.id
  const [status, setStatus] = useState(idle)

  /** Another function for another user or location. Never rejects: a failure shows in the status. */
  const preloadForRoute = useCallback(
    ({ route }: Preload): Promise<void> => {
      async function preload() {
        setStatus({ ...idle, isLoading: true })
        for (const { prefetches, progress } of listPreloadSteps(route, { userId, locationId })) {
          await Promise.all(prefetches.map((prefetch) => queryClient.prefetchQuery(prefetch)))
          if (progress) setStatus({ ...idle, isLoading: true, progress })
        }
        setStatus({ isLoading: false, isComplete: true, progress: 100 })
      }
      return preload().catch((error) => setStatus({ ...idle, error: messageOf(error, 'Preload failed') }))
    },
    [userId, locationId],
  )
  const resetStatus = useCallback(() => setStatus(idle), [])

  return { preloadForRoute, status, resetStatus }
}
