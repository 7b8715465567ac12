import { refreshAndPublishCatalogSnapshot } from '@/services/app/catalog-snapshot-runtime'
import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { isOnline } from '@/services/platform/online'

/** Renews this device's catalog of the current location, to sell from without a network. Never throws. */
export async function prefetchDataForOfflineUse(
  userId: string,
  { offlineMode = false } = {},
): Promise<boolean> {
  try {
    console.log('Prefetching data for offline use...')
    const locationId = getCurrentLocationId()
    if (!offlineMode && !(await isOnline())) {
      console.log('Cannot prefetch data - device is offline')
      return false
    }
    if (!locationId) throw new Error('Cannot prefetch catalog without an active location')
    const { generation } = await refreshAndPublishCatalogSnapshot(userId, locationId)
    console.log('Prefetched atomic catalog generation', {
      generation: generation.generation,
      items: generation.itemCount,
      variations: generation.variationCount,
    })
    console.log('Prefetching complete')
    return true
  } catch (error) {
    console.error('Error in prefetchDataForOfflineUse:', error)
    return false
  }
}
