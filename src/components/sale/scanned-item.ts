import { type BarcodeMatch, findMatches } from '@/services/domain/pos-service/barcodes'
import { findItemsByBarcode } from '@/services/domain/pos-service/items'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { useLocationStore } from '@/store/useLocationStore'
import type { CatalogItem } from '@/types/catalog'

/** The catalog in memory answers at once, offline too. Only a code that it lacks is looked up elsewhere. */
export async function findScannedItems(code: string): Promise<BarcodeMatch[]> {
  const locationId = useLocationStore.getState().currentLocation?.id
  const key = queryKeys.items.list({ includeInactive: false, locationId })
  const inMemory = findMatches(queryClient.getQueryData<CatalogItem[]>(key) ?? [], code)
  return inMemory.length > 0 ? inMemory : findItemsByBarcode(code)
}
