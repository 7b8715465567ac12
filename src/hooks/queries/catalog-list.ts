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
export function useCatalogScope(givenLocationId?: string | null): CatalogScope {
  const userId = useAuthStore((state) => state.user?.id)
  const currentLocationId = useCurrentLocation()?.id
  return { userId, locationId: givenLocationId ?? currentLocationId }
}

interface CatalogList<Row> {
  scope: CatalogScope
  queryKey: QueryKey
  /** The snapshot holds active rows without counts: what else a list wants, only its service knows. */
  isInSnapshot: boolean
  fromService: () => Promise<Row[]>
}

/**
 * One refresh of the snapshot publishes every plain list of the current location under the list's own key, and lists
 * that ask together share it. Without a connection the device's copy serves; an empty one replaces no rows.
 */
export async function readCatalogList<Row>({
  scope: { userId, locationId },
  queryKey,
  isInSnapshot,
  fromService,
}: CatalogList<Row>): Promise<Row[]> {
  const held = () => queryClient.getQueryData<Row[]>(queryKey)
  const online = await isOnline()
  if (online && isInSnapshot && userId && locationId && locationId === getCurrentLocationId()) {
    await refreshAndPublishCatalogSnapshot(userId, locationId)
    const published = held()
    if (published) return published
  }
  const rows = await fromService()
  return (!online && !rows.length && held()) || rows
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
