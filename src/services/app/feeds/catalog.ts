import { createSafeRealtimeChannelName } from '@/services/platform/realtime-channels'
import { supabase } from '@/services/platform/supabase'

import { refreshAndPublishCatalogSnapshot } from '@/services/app/catalog-snapshot-runtime'
import { isCatalogSnapshotRefreshInFlight } from '@/services/app/catalog-snapshot-service'

/** Counted from the first change, so that a steady stream of changes is answered too. */
const COLLECTING_MS = 250

/** Answers a burst of changes with one refresh. Two never run at once. */
export function collectChanges(refresh: () => Promise<unknown>, isRunningElsewhere: () => boolean) {
  let isActive = true
  let isRefreshing = false
  let isPending = false
  let timer: ReturnType<typeof setTimeout> | null = null

  function onChange() {
    if (!isActive) return
    isPending = true
    if (!timer && !isRefreshing) timer = setTimeout(answerChanges, COLLECTING_MS)
  }

  async function answerChanges() {
    timer = null
    isRefreshing = true
    // Such a refresh is joined, but it may have read the changed table before the change: another one must follow.
    isPending = isRunningElsewhere()
    try {
      await refresh()
    } catch (error) {
      console.warn('[CatalogRealtime] Catalog refresh failed:', error)
    }
    isRefreshing = false
    if (isPending) onChange()
  }

  return {
    onChange,
    stop() {
      isActive = false
      if (timer) clearTimeout(timer)
    },
  }
}

interface CatalogFeed {
  userId: string
  locationId: string
  refresh?: (userId: string, locationId: string) => Promise<unknown>
}

/**
 * Reloads the catalog when it is changed elsewhere, and whenever the feed has become live: nobody told of what
 * changed before. Gives the function that ends this.
 */
export function subscribeToCatalogChanges({
  userId,
  locationId,
  refresh = refreshAndPublishCatalogSnapshot,
}: CatalogFeed): () => void {
  const { onChange, stop } = collectChanges(
    () => refresh(userId, locationId),
    () => isCatalogSnapshotRefreshInFlight(userId, locationId),
  )
  const channel = supabase.channel(createSafeRealtimeChannelName(`catalog-${locationId}`))
  const filter = `location_id=eq.${locationId}`
  for (const table of ['pos_items', 'pos_categories', 'pos_departments', 'pos_discounts']) {
    channel.on('postgres_changes', { event: '*', schema: 'public', table, filter }, onChange)
  }
  channel.on('postgres_changes', { event: '*', schema: 'public', table: 'pos_variations' }, onChange)
  // Joining the channel is not enough: the backend begins to follow the tables a moment later.
  channel.on('system', {}, ({ extension, status }) => {
    if (extension === 'postgres_changes' && status === 'ok') onChange()
  })
  channel.subscribe()

  return () => {
    stop()
    void supabase.removeChannel(channel)
  }
}
