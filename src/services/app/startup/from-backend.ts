import { getCustomers } from '@/services/domain/customer-service'
import { LocationService } from '@/services/domain/location-service'
import { createDefaultUnitsForUser } from '@/services/domain/pos-service/default-units'
import { fetchItemIdsWithModifiers } from '@/services/domain/modifier-service'
import { loadProfile } from '@/services/domain/profile-service'
import { supabase } from '@/services/platform/supabase'
import { useAppStore } from '@/store/useAppStore'
import { useLocationStore } from '@/store/useLocationStore'
import type { TeamClockGateStatus } from '@/types/team'

import { refreshAndPublishCatalogSnapshot } from '@/services/app/catalog-snapshot-runtime'
import { renewPosPolicy } from '@/services/app/pos-policy-service/checks'
import { writeStartupCacheManifest } from './cache'
import {
  assertSignedIn,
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

/** Returns the error instead of throwing it: a register that has its location can go on. */
async function loadLocations(load: StartupLoad): Promise<unknown> {
  try {
    const { initializeDefaultLocation, setLocations } = useLocationStore.getState()
    await initializeDefaultLocation(load.userId)
    const locations = await LocationService.getLocations(load.userId)
    assertSignedIn(load)
    setLocations(locations)
    return null
  } catch (error) {
    console.warn('[OptimizedDataPreloader] Failed to load locations:', error)
    return error
  }
}

/** Reads the catalog while it looks for missing units. The few accounts that lack them get them, and a second read. */
async function loadCatalog(userId: string, locationId: string) {
  const ensureUnits = async () => {
    const { data: units } = await supabase.from('pos_units').select('id').eq('is_active', true).limit(1)
    if (units?.length === 0) await createDefaultUnitsForUser(userId)
  }
  const [committed] = await Promise.all([refreshAndPublishCatalogSnapshot(userId, locationId), ensureUnits()])
  return committed.generation.unitCount > 0 ? committed : refreshAndPublishCatalogSnapshot(userId, locationId)
}

/** A failure does not stop the load: the register can sell without its customers. */
async function loadCustomers(load: StartupLoad, locationId: string): Promise<void> {
  try {
    takeCustomers(load, await getCustomers(), locationId, 'fresh')
  } catch (error) {
    console.warn('[OptimizedDataPreloader] Customers load failed, continuing:', error)
  }
}

/** Loads everything anew and leaves it on this device for the next start. */
export async function loadFromBackend(load: StartupLoad): Promise<TeamClockGateStatus> {
  const { userId, readiness, cachedData, report } = load
  report('Loading fresh data...', 0)
  useAppStore.getState().setProfileLoadingStatus('loading')
  // A caller that names a location has read the list already.
  if (!load.locationId) {
    report('Loading locations...', 2)
    const problem = await loadLocations(load)
    if (!findLocationId(load)) throw problem ?? new Error('A location is required to load the POS catalog')
  }
  const locationId = findLocationId(load)!

  report('Loading catalog...', 3)
  const [profile, { generation }, staff, itemIds] = await Promise.all([
    loadProfile(userId),
    loadCatalog(userId, locationId),
    readTeam(locationId, 'fresh'),
    fetchItemIdsWithModifiers(),
    loadCustomers(load, locationId),
    renewPosPolicy(userId, locationId),
  ])
  // Only now that all is read: after a failed load, the register goes back to its previous location.
  takeProfile(load, profile, 'fresh')
  noteCatalog(load, generation, 'fresh')
  takeModifiers(load, itemIds)
  const gate = await takeTeam(load, staff, locationId, 'fresh')
  if (!isStartupReady(readiness)) {
    throw new Error(`POS startup data is incomplete: ${JSON.stringify(readiness)}`)
  }
  writeStartupCacheManifest(userId, locationId)
  report('Fresh data loaded successfully!', 10)
  console.log('[OptimizedDataPreloader] Fresh data load completed:', cachedData)
  return gate
}
