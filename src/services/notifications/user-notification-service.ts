import { createSafeRealtimeChannelName } from '@/services/platform/realtime-channels'
import { supabase } from '@/services/platform/supabase'

const KEPT_MS = 24 * 60 * 60 * 1000
const MOST_LISTED = 200

/** What the signed-in user was told in the last day, the newest first. */
export async function fetchUserNotifications(userId: string, now = Date.now()) {
  const { data, error } = await supabase
    .from('user_notifications')
    .select('id, title, message, category, source_app, event_key, payload, read_at, created_at')
    .eq('user_id', userId)
    .gte('created_at', new Date(now - KEPT_MS).toISOString())
    .order('created_at', { ascending: false })
    .limit(MOST_LISTED)
  if (error) throw error
  return data
}

/** Gives the function that ends this. */
export function subscribeToUserNotifications(userId: string, onChange: () => void): () => void {
  const table = { schema: 'public', table: 'user_notifications', filter: `user_id=eq.${userId}` }
  const channel = supabase
    .channel(createSafeRealtimeChannelName(`user-notifications-${userId}`))
    .on('postgres_changes', { event: '*', ...table }, onChange)
    .subscribe()
  return () => void supabase.removeChannel(channel)
}
