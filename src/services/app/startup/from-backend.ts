import { getCustomers } from '@/services/domain/customer-service'
import { LocationService } from '@/services/domain/location-service'
import { createDefaultUnitsForUser } from '@/services/domain/pos-service/default-units'
import { loadProfile } from '@/services/domain/profile-service'
import { supabase } from '@/services/platform/supabase'
import { useAppStore } from '@/store/useAppStore'
import { useLocationStore } from '@/store/useLocationStore'
import type { TeamClockGateStatus } from '@/types/team'

import { refreshAndPublishCatalogSnapshot } from '@/services/app/catalog-snapshot-runtime'
import { writeStartupCacheManifest } from './cache'
import {
  assertSignedIn,
  findLocationId,
  loadTeam,
  noteCatalog,
  type StartupLoad,
  takeCustomers,
  takeProfile,
} from './load'
import { isStartupReady } from './rules'

/** Answers what went wrong: a register that knows its location can go on. */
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

/** Units are given before the catalog is read: afterwards it would have to be read again. */
async function loadCatalog(userId: string, locationId: string) {
  const { data: units } = await supabase.from('pos_units').select('id').eq('is_active', true).limit(1)
  if (units?.length === 0) await createDefaultUnitsForUser(userId)
  return refreshAndPublishCatalogSnapshot(userId, locationId)
}

/** The register sells without its customers. */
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
  report('Loading user profile...', 1)
  takeProfile(load, await loadProfile(userId), 'fresh')

  report('Loading locations...', 2)
  const locationProblem = await loadLocations(load)
  const locationId = findLocationId(load)
  if (!locationId) throw locationProblem ?? new Error('A location is required to load the POS catalog')

  report('Loading catalog...', 3)
  const [{ generation }] = await Promise.all([
    loadCatalog(userId, locationId),
    loadCustomers(load, locationId),
  ])
  noteCatalog(load, generation, 'fresh')

  report('Loading team...', 8)
  const gate = await loadTeam(load, locationId, 'fresh')
  if (!isStartupReady(readiness)) {
    throw new Error(`POS startup data is incomplete: ${JSON.stringify(readiness)}`)
  }
  writeStartupCacheManifest(userId, locationId)
  report('Fresh data loaded successfully!', 10)
  console.log('[OptimizedDataPreloader] Fresh data load completed:', cachedData)
  return gate
}
