import { createSafeRealtimeChannelName } from '@/services/platform/realtime-channels'
import { supabase } from '@/services/platform/supabase'

const TABLES = ['clock_sessions', 'shift_logs', 'clock_event_sync_receipts']
const QUIET_MS = 150

/**
 * Calls back when the backend's clock records have changed and no further change has followed for a moment,
 * also once the feed is live: something may have changed before. Gives the function that ends this.
 */
export function subscribeToClockChanges(userId: string, onChanged: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const onChange = () => {
    clearTimeout(timer)
    timer = setTimeout(onChanged, QUIET_MS)
  }
  const channel = supabase.channel(createSafeRealtimeChannelName(`clock-sync-${userId}`))
  for (const table of TABLES) {
    channel.on('postgres_changes', { event: '*', schema: 'public', table }, onChange)
  }
  channel.subscribe((status) => {
    if (status === 'SUBSCRIBED') onChange()
  })

  return () => {
    void supabase.removeChannel(channel)
    clearTimeout(timer)
  }
}
