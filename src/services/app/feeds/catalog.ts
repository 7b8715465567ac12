import { watchCatalog } from '@/services/app/catalog-catch-up'
import { findShownVariations, publishStock } from '@/services/app/catalog-publication'
import { refreshAndPublishCatalogSnapshot } from '@/services/app/catalog-snapshot-runtime'
import {
  isCatalogSnapshotRefreshInFlight,
  whenCatalogReadEnded,
} from '@/services/app/catalog-snapshot-service'
import { followChanges, type RowChange } from '@/services/platform/change-feed'
import {
  type BackendVariation,
  commitStockChanges,
  differsBeyondStock,
} from '@/services/platform/database/backend-stock'
import type { ItemVariation } from '@/types/catalog'

const LOCATION_TABLES = ['pos_items', 'pos_categories', 'pos_departments', 'pos_discounts'] as const

/** The screens have columns that the device does not keep, and may lag behind an edit made here. */
function isShownAs(row: BackendVariation, shown?: ItemVariation): boolean {
  if (!shown) return false
  return !differsBeyondStock(
    row,
    { ...shown },
    Object.keys(row).filter((field) => field in shown),
  )
}

/**
 * False when more than the stock of variations has changed; a stock that can be taken is taken all the same. Every sale
 * in the shop comes by here.
 */
async function takeStockChanges(changes: RowChange[], userId: string, locationId: string): Promise<boolean> {
  const updates = changes.filter(
    ({ table, eventType, errors }) => table === 'pos_variations' && eventType === 'UPDATE' && !errors?.length,
  )
  if (updates.length === 0) return false
  const latest = new Map(updates.map((change) => change.new as BackendVariation).map((row) => [row.id, row]))
  try {
    const written = await commitStockChanges([...latest.values()], locationId)
    if (!written) return false
    const shown = findShownVariations(written, locationId)
    publishStock(written)
    return (
      updates.length === changes.length &&
      (!shown || written.every((row) => isShownAs(row, shown.get(row.id))))
    )
  } catch (error) {
    console.warn('[CatalogRealtime] A stock could not be taken; refreshing instead:', error)
    return false
  }
}

interface CatalogFeed {
  userId: string
  locationId: string
  refresh?: (userId: string, locationId: string) => Promise<unknown>
}

/**
 * Reloads the catalog when it is changed elsewhere, and whenever the feed has become live: nobody told of what
 * changed before. A change of stock alone is taken as it comes. Gives the function that ends this.
 */
export function subscribeToCatalogChanges({
  userId,
  locationId,
  refresh = refreshAndPublishCatalogSnapshot,
}: CatalogFeed): () => void {
  const watch = watchCatalog(userId, locationId, refresh)
  const here = `location_id=eq.${locationId}`
  const stopFollowing = followChanges({
    name: `catalog-${locationId}`,
    tables: [
      ...LOCATION_TABLES.map((table) => ({ table, filter: here })),
      // Not every variation has a location of its own.
      { table: 'pos_variations', filter: `user_id=eq.${userId}` },
    ],
    async onBurst({ changes, mayHaveMissed }) {
      if (mayHaveMissed) watch.setLive(true)
      const take = () => takeStockChanges(changes, userId, locationId)
      // A read under way may have passed these rows before they changed, and writes its stock over theirs.
      if (isCatalogSnapshotRefreshInFlight(userId, locationId))
        void whenCatalogReadEnded(userId, locationId).then(take)
      if (!(await take()) || mayHaveMissed) watch.requestRefresh()
      // Not awaited: over a slow line, nobody would hear of a sale until the catalog is read.
      void watch.answer()
    },
    onStatus(status) {
      if (status !== 'SUBSCRIBED') watch.setLive(false)
    },
  })

  return () => {
    watch.end()
    stopFollowing()
  }
}
