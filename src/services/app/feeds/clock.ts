import { followChanges } from '@/services/platform/change-feed'

const TABLES = ['clock_sessions', 'shift_logs', 'clock_event_sync_receipts'] as const
const COLLECT_MS = 150

/**
 * Calls back when the backend's clock records have changed, also once the feed is live: something may have changed
 * before. Returns the function that stops this.
 */
export const subscribeToClockChanges = (userId: string, onChanged: () => void): (() => void) =>
  followChanges({
    name: `clock-sync-${userId}`,
    tables: TABLES.map((table) => ({ table, filter: `business_owner_id=eq.${userId}` })),
    collectMs: COLLECT_MS,
    onBurst: () => void onChanged(),
  })
