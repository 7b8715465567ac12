import { isForcedOfflineModeEnabled } from '@/services/platform/network-mock'
import { mayBeOnline } from '@/services/platform/online'
import { useAppStore } from '@/store/useAppStore'
import { usePOSDataStore } from '@/store/usePOSDataStore'
import type { TeamClockGateStatus } from '@/types/team'

import { catchUpCatalog } from '@/services/app/catalog-catch-up'
import { getCatalogGeneration } from '@/services/platform/database/catalog-commit'
import { isNoAnswer, messageOf } from '@/utils/errors'
import { loadFromBackend } from './from-backend'
import { loadFromDevice } from './from-device'
import { beginLoad, findLocationId, noteCatalog, type StartupLoad, type StartupRequest } from './load'
import { shouldAttemptOnlineAfterOfflineCacheMiss } from './rules'

/** The result of a load, which never rejects: a failure has `success: false`. */
export interface StartupPreloadResult extends Partial<Pick<StartupLoad, 'readiness' | 'cachedData'>> {
  success: boolean
  /** In words for the user. */
  error?: string
  /** In milliseconds. */
  duration?: number
  /** The data came from this device. */
  hydratedFromCache?: boolean
  teamGate?: TeamClockGateStatus
  /** The load took too long, and the register opened from old data instead. */
  degraded?: boolean
  recoveryError?: string
}

export const NO_SERVER =
  'Unable to reach the server and this device has no offline cache yet. Check your connection and try again.'

/** Of "Failed to fetch <table>: <reason>", only the reason counts. */
const unreachable = /network|offline|internet|time(d )?out|unreachable|fetch failed|failed to fetch(?! \w+:)/i

interface Outcome {
  loaded: StartupLoad
  teamGate?: TeamClockGateStatus
  hydratedFromCache?: true
}

async function load(request: StartupRequest, userId: string): Promise<Outcome> {
  const offline = !(await mayBeOnline())
  const fromDevice = beginLoad(request, userId)
  const teamGate = await loadFromDevice(fromDevice, offline)
  if (teamGate) return { loaded: fromDevice, teamGate, hydratedFromCache: true }

  if (offline && !shouldAttemptOnlineAfterOfflineCacheMiss(isForcedOfflineModeEnabled())) {
    throw new Error(
      'Starting offline needs the profile, catalog and team on this device. Connect to the internet once to load this device.',
    )
  }
  if (offline) {
    console.warn('[OptimizedDataPreloader] No usable offline cache; trying to load online although offline')
  }
  const fromBackend = beginLoad(request, userId)
  try {
    return { loaded: fromBackend, teamGate: await loadFromBackend(fromBackend) }
  } catch (error) {
    if (!isNoAnswer(error) && !unreachable.test(messageOf(error))) throw error
    throw new Error(NO_SERVER, { cause: error })
  }
}

/** Runs the work and turns its outcome or its error into a result. */
async function answer(
  { userId, report }: StartupRequest,
  failure: { step: string; log: string },
  work: (userId: string) => Promise<Outcome>,
): Promise<StartupPreloadResult> {
  const startedAt = Date.now()
  try {
    if (!userId) {
      const error = 'User authentication required for data loading'
      useAppStore.getState().setProfileError(error)
      throw new Error(error)
    }
    const { loaded, ...outcome } = await work(userId)
    const { readiness, cachedData } = loaded
    return { success: true, duration: Date.now() - startedAt, ...outcome, readiness, cachedData }
  } catch (reason) {
    const error = messageOf(reason, 'Unknown error occurred')
    console.error(failure.log, reason)
    report(failure.step, undefined, error)
    return { success: false, error, duration: Date.now() - startedAt }
  }
}

/** What a register needs to open: from this device if it was loaded here before, else from the backend. */
export const preloadStartupData = (request: StartupRequest): Promise<StartupPreloadResult> =>
  answer(request, { step: 'Failed to load data', log: 'Data preloading failed:' }, async (userId) => {
    const outcome = await load(request, userId)
    usePOSDataStore.getState().setInitialDataLoaded(true)
    return outcome
  })

/** Renews the catalog beside the running register. Offline there is nothing to do. */
export const refreshStartupData = (request: StartupRequest): Promise<StartupPreloadResult> =>
  answer(
    request,
    { step: 'Error', log: '[OptimizedDataPreloader] Background refresh failed:' },
    async (userId) => {
      const refresh = beginLoad(request, userId)
      if (!(await mayBeOnline())) {
        console.log('[OptimizedDataPreloader] Skipping background refresh while offline')
        request.report('Offline data ready', 9)
        return { loaded: refresh }
      }
      request.report('Refreshing data...', 0)
      const locationId = findLocationId(refresh)
      if (!locationId) throw new Error('A location is required to refresh the POS catalog')
      await catchUpCatalog(userId, locationId)
      const generation = await getCatalogGeneration(userId, locationId)
      if (generation) noteCatalog(refresh, generation, 'fresh')
      request.report('Catalog refreshed', 10)
      return { loaded: refresh }
    },
  )
