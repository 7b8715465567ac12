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

/** Whether the screens show this row already, apart from its stock: they may lag behind an edit made here. */
function isShownAs(row: BackendVariation, shown?: ItemVariation): boolean {
  if (!shown) return false
  return !differsBeyondStock(
    row,
    { ...shown },
    Object.keys(row).filter((field) => field in shown),
  )
}

/**
 * Brings new stocks to the device and its screens, as after every sale in the shop. False when anything else has changed
 * too.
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
 * Reloads the catalog when it is changed elsewhere, and when the feed connects, which does not tell earlier changes. A
 * change of stock alone needs no reload. Returns the function that stops this.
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
      // The feed says so when it has just connected.
      if (mayHaveMissed) watch.setLive(true)
      const take = () => takeStockChanges(changes, userId, locationId)
      // A read under way may still bring the old stock: the new one is taken again after it.
      if (isCatalogSnapshotRefreshInFlight(userId, locationId))
        void whenCatalogReadEnded(userId, locationId).then(take)
      if (!(await take()) || mayHaveMissed) watch.requestRefresh()
      // Not awaited: over a slow line, the stock of the next sales would wait until the catalog is read.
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
