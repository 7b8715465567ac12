import { THIS_APP } from '@/constants/notifications'
import { followChanges } from '@/services/platform/change-feed'
import { supabase } from '@/services/platform/supabase'
import type { Database } from '@/types/database'

import { notifyAdminBroadcast } from './app-notification-service'

export type AdminBroadcast = Partial<Database['public']['Tables']['app_broadcast_notifications']['Row']>

const TARGET_APPS = ['all', THIS_APP]

export function isBroadcastDue(broadcast: AdminBroadcast, userId: string, now: number): boolean {
  const { is_active, target_user_id, target_app = '', starts_at, expires_at, created_at } = broadcast
  // "At once" is stamped by the backend's clock, which may be ahead of this device's.
  const latestStart = created_at ? Math.max(now, Date.parse(created_at)) : now
  return (
    is_active !== false &&
    (!target_user_id || target_user_id === userId) &&
    TARGET_APPS.includes(target_app) &&
    (!starts_at || Date.parse(starts_at) <= latestStart) &&
    (!expires_at || Date.parse(expires_at) > now)
  )
}

/** The ids of those that were published before: they are no news. */
async function primeNotifications(userId: string): Promise<string[]> {
  const { data, error } = await supabase
    .from('app_broadcast_notifications')
    .select('id')
    .eq('is_active', true)
    .or(`target_user_id.is.null,target_user_id.eq.${userId}`)
    .in('target_app', TARGET_APPS)
    .lte('starts_at', new Date().toISOString())
    .order('created_at', { ascending: false })
    .limit(100)
  if (error) console.warn('[AdminBroadcastNotifications] Failed to prime notifications', error)
  return data?.map(({ id }) => id) ?? []
}

/** Announces what administrators publish for this user from now on. Gives the function that ends this. */
export function followAdminBroadcasts(userId: string): () => void {
  const seen = new Set<string>()
  void primeNotifications(userId).then((ids) => ids.forEach((id) => seen.add(id)))

  function announce(broadcast: AdminBroadcast) {
    const { id, title, message, category } = broadcast
    if (!id || seen.has(id)) return
    seen.add(id)
    if (!isBroadcastDue(broadcast, userId, Date.now())) return
    void notifyAdminBroadcast({
      notificationId: id,
      title: title || 'New notification',
      message: message || 'You have a new message.',
      category,
    })
  }

  return followChanges({
    name: `app-broadcast-notifications-${userId}`,
    tables: [{ table: 'app_broadcast_notifications', filter: null, event: 'INSERT' }],
    collectMs: 0,
    onBurst: ({ changes }) => changes.forEach((change) => announce(change.new)),
  })
}
