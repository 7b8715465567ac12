import type { QueryKey } from '@tanstack/react-query'

import { refreshAndPublishCatalogSnapshot } from '@/services/app/catalog-snapshot-runtime'
import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { isOnline } from '@/services/platform/online'
import { queryClient } from '@/services/platform/query-client'
import { useAuthStore } from '@/store/useAuthStore'
import { useCurrentLocation } from '@/store/useLocationStore'

interface CatalogScope {
  userId?: string
  locationId?: string
}

/** Whose catalog a screen reads: that of the current location, unless it names another. */
export function useCatalogScope(chosenLocationId?: string | null): CatalogScope {
  const userId = useAuthStore((state) => state.user?.id)
  const currentLocationId = useCurrentLocation()?.id
  return { userId, locationId: chosenLocationId ?? currentLocationId }
}

interface CatalogList<Row> {
  scope: CatalogScope
  queryKey: QueryKey
  /** False for a list with inactive rows or counts, which the snapshot does not have. */
  isInSnapshot: boolean
  fromService: () => Promise<Row[]>
}

/**
 * Reads a plain list of the current location by a refresh of the whole catalog, which fills all these lists at once.
 * Offline the device's copy serves, but an empty copy replaces no rows.
 */
export async function readCatalogList<Row>({
  scope: { userId, locationId },
  queryKey,
  isInSnapshot,
  fromService,
}: CatalogList<Row>): Promise<Row[]> {
  const readCached = () => queryClient.getQueryData<Row[]>(queryKey)
  const online = await isOnline()
  if (online && isInSnapshot && userId && locationId && locationId === getCurrentLocationId()) {
    await refreshAndPublishCatalogSnapshot(userId, locationId)
    const published = readCached()
    if (published) return published
  }
  const rows = await fromService()
  return (!online && !rows.length && readCached()) || rows
}

/** For `refetchOnMount`: a change may have been made while no screen showed the list. */
export const wasChanged = ({ state }: { state: { isInvalidated: boolean } }): boolean => state.isInvalidated

const PAGE_SIZE = 20

/** A full page names the next one, which may be empty. */
export function pageOf<Row>(rows: Row[], page: number) {
  const shown = rows.slice(page * PAGE_SIZE, (page + 1) * PAGE_SIZE)
  return { rows: shown, nextCursor: shown.length === PAGE_SIZE ? page + 1 : undefined }
}

/** How long details fetched ahead of a tap stay good. */
export const PREFETCHED_DETAILS_MS = 180_000
export const PREFETCHED_RECORD_MS = 300_000
