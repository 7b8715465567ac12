import { readItemIdsWithModifiers } from '@/services/domain/modifier-service'
import { getRecordById, queryRecords } from '@/services/platform/database/records'
import type { BusinessProfile } from '@/types/profile'
import type { TeamClockGateStatus } from '@/types/team'

import { publishCatalogSnapshot } from '@/services/app/catalog-publication'
import { hasValidatedStartupCache, readCachedCatalog } from './cache'
import {
  findLocationId,
  noteCatalog,
  readTeam,
  type StartupLoad,
  takeCustomers,
  takeModifiers,
  takeProfile,
  takeTeam,
} from './load'
import { isStartupReady } from './rules'

/**
 * Opens the register from this device alone: nothing here may wait for the network. Null when data is missing. Offline, a
 * catalog that was never read as a whole will do too.
 */
export async function loadFromDevice(
  load: StartupLoad,
  isOffline: boolean,
): Promise<TeamClockGateStatus | null> {
  const { userId, readiness, cachedData, report } = load
  const startedAt = Date.now()
  try {
    report('Hydrating cached data...', 0)
    const profile = await getRecordById<BusinessProfile>('profiles', userId)
    if (!profile) {
      console.log('[OptimizedDataPreloader] No cached profile available for startup hydration')
      return null
    }
    takeProfile(load, profile, 'cached')

    const locationId = findLocationId(load)
    if (!locationId) {
      console.log('[OptimizedDataPreloader] No location scope available for cached startup')
      return null
    }
    if (!isOffline && !(await hasValidatedStartupCache(userId, locationId))) {
      console.log('[OptimizedDataPreloader] Cached startup has not completed a validated online load')
      return null
    }

    report('Reading cached catalog...', 2)
    const catalog = await readCachedCatalog(userId, locationId)
    if (!catalog.generation.generation && catalog.generation.itemCount === 0) {
      console.log('[OptimizedDataPreloader] There is no catalog on this device')
      return null
    }
    report('Priming cached data...', 7)
    publishCatalogSnapshot(catalog)
    noteCatalog(load, catalog.generation, 'cached')
    takeModifiers(load, await readItemIdsWithModifiers(userId))
    const customers = await queryRecords('customers', 'location_id = ?', [locationId], 'first_name')
    takeCustomers(load, customers, locationId, 'cached')

    report('Loading cached team...', 8)
    const gate = await takeTeam(load, await readTeam(locationId, 'cached'), locationId, 'cached')
    if (!isStartupReady(readiness)) {
      console.log(
        '[OptimizedDataPreloader] Cached data did not satisfy startup readiness:',
        readiness,
        cachedData,
      )
      return null
    }
    report('Cached data ready', 10)
    console.log(`[StartupTiming] cacheHydrateMs=${Date.now() - startedAt}`, cachedData)
    return gate
  } catch (error) {
    console.warn('[OptimizedDataPreloader] Cache hydration failed, falling back to full preload:', error)
    return null
  }
}
