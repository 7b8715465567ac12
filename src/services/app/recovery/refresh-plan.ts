import { invalidateVolatileResumeQueries } from '@/services/app/cache-recovery'
import { appEvents } from '@/services/platform/events'
import { queryClient } from '@/services/platform/query-client'
import { usePOSDataStore } from '@/store/usePOSDataStore'
import type { RefreshPlanSource } from '@/types/recovery'
import { messageOf } from '@/utils/errors'

import { createSlot } from './slot'

const OLD_CATALOG_MS = 300_000

interface RefreshPlan {
  source: RefreshPlanSource
  userId: string
  /** Renews the catalog. */
  refreshData: () => Promise<{ success: boolean; error?: string }>
}

export interface AppRefreshPlanResult {
  success: boolean
  source: RefreshPlanSource
  error?: string
}

/** Infinite for a catalog that was never read. */
export function getOldestPOSDataAgeMs(): number {
  const data = usePOSDataStore.getState()
  const times = [
    data.lastItemsSync,
    data.lastCategoriesSync,
    data.lastDepartmentsSync,
    data.lastUnitsSync,
    data.lastDiscountsSync,
  ].filter((time) => typeof time === 'number')
  return times.length > 0 ? Date.now() - Math.min(...times) : Infinity
}

async function refresh({ source, userId, refreshData }: RefreshPlan): Promise<AppRefreshPlanResult> {
  const stamped = () => ({ source, userId, timestamp: Date.now() })
  appEvents.emit('app_refresh_plan_started', stamped())
  try {
    await invalidateVolatileResumeQueries({ queryClient, userId })
    const catalogRefreshed = getOldestPOSDataAgeMs() >= OLD_CATALOG_MS
    if (catalogRefreshed) {
      const { success, error } = await refreshData()
      if (!success) throw new Error(error || 'Application data refresh failed')
    }
    appEvents.emit('app_refresh_plan_complete', { ...stamped(), success: true, catalogRefreshed })
    return { success: true, source }
  } catch (reason) {
    const error = messageOf(reason, 'Application refresh failed')
    appEvents.emit('app_refresh_plan_failed', { ...stamped(), success: false, error })
    return { success: false, source, error }
  }
}

const slot = createSlot<AppRefreshPlanResult>()

/** Renews what changes by the minute at once, and the catalog only when it is old. Never rejects. */
export const runAppRefreshPlan = (plan: RefreshPlan): Promise<AppRefreshPlanResult> =>
  slot.run(plan.userId, () => refresh(plan))

export const isAppRefreshPlanInFlight = slot.isTaken
