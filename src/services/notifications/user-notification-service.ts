import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { atLocation } from '@/services/domain/shared/filter-values'
import { backendNow } from '@/services/platform/backend-clock'
import { type Burst, followChanges, type RowChange } from '@/services/platform/change-feed'
import { kvStorage, scopedStorageKey } from '@/services/platform/kv-storage'
import { findStoredSession } from '@/services/platform/stored-session'
import { supabase } from '@/services/platform/supabase'
import type { Database } from '@/types/database'
import type { NotificationCategory, NotificationData, UserNotification } from '@/types/notifications'
import { createTurns } from '@/utils/turns'

type NotificationTable = Database['public']['Tables']['user_notifications']

const DAY_MS = 24 * 60 * 60 * 1000

const feed = () => supabase.from('user_notifications')
/** By its own clock, a tablet that is days ahead would delete what is new on all registers. */
const cutOff = () => new Date(backendNow().getTime() - DAY_MS).toISOString()

/** Also with a session that cannot be renewed now: a read must then fail, not come back empty. */
const findUserId = async () => (await findStoredSession())?.user.id

interface FeedEntry {
  sourceApp: string
  category: NotificationCategory
  eventKey: string
  title: string
  message: string
  payload?: NotificationData
}

/** By event key. On a busy evening over a slow line, what is told while a write is under way goes with the next one. */
const waiting = new Map<string, NotificationTable['Insert']>()
const inTurn = createTurns(1)

async function writeWaiting() {
  const rows = [...waiting.values()]
  waiting.clear()
  if (rows.length > 0) await feed().upsert(rows, { onConflict: 'user_id,event_key' }).throwOnError()
}

/**
 * A repeat of an event rewrites its entry, which stays read if it was. Another location that hears of it has an entry
 * of its own. Never throws.
 */
export async function persistUserNotification(entry: FeedEntry): Promise<void> {
  const { sourceApp: source_app, category, eventKey, title, message, payload = {} } = entry
  const location_id = getCurrentLocationId()
  const event_key = location_id ? `${eventKey}@${location_id}` : eventKey
  try {
    const user_id = await findUserId()
    if (!user_id) return
    const updated_at = new Date().toISOString()
    const row = { user_id, location_id, source_app, category, event_key, title, message, payload, updated_at }
    waiting.set(event_key, row)
    await inTurn(writeWaiting)
  } catch (error) {
    console.warn('[UserNotificationService] Failed to persist notification', error)
  }
}

/** Once a day. Nobody is shown what is older, so a failure harms nobody. */
async function purgeExpiredNotifications(userId: string): Promise<void> {
  const key = scopedStorageKey('notifications-purged', userId)
  const today = cutOff().slice(0, 10)
  if (kvStorage.getString(key) === today) return
  const { error } = await feed().delete().eq('user_id', userId).lt('created_at', cutOff())
  if (error) console.warn('[UserNotificationService] Failed to purge expired notifications', error)
  else kvStorage.setString(key, today)
}

/** What was told in the last day where this register is, the newest first. */
export async function fetchUserNotifications(
  limit = 200,
  locationId = getCurrentLocationId(),
): Promise<UserNotification[]> {
  const userId = await findUserId()
  if (!userId) return []
  const { data } = await feed()
    .select('id, title, message, category, source_app, event_key, payload, read_at, created_at, location_id')
    .eq('user_id', userId)
    .or(atLocation(locationId))
    .gte('created_at', cutOff())
    .order('created_at', { ascending: false })
    .limit(limit)
    .throwOnError()
  // After an answer, which has told the time.
  void purgeExpiredNotifications(userId)
  return data
}

function markRead(userId: string) {
  const now = new Date().toISOString()
  return feed().update({ read_at: now, updated_at: now }).eq('user_id', userId)
}

export async function markNotificationRead(id: string): Promise<void> {
  const userId = await findUserId()
  if (userId) await markRead(userId).eq('id', id).throwOnError()
}

export async function markAllNotificationsRead(): Promise<void> {
  const userId = await findUserId()
  if (userId) await markRead(userId).is('read_at', null).or(atLocation(getCurrentLocationId())).throwOnError()
}

/** Gives the function that ends this. */
export function subscribeToUserNotifications(userId: string, onBurst: (burst: Burst) => unknown): () => void {
  return followChanges({
    name: `user-notifications-${userId}`,
    tables: [{ table: 'user_notifications', filter: `user_id=eq.${userId}` }],
    onBurst,
  })
}

const newestFirst = (a: UserNotification, b: UserNotification) =>
  Date.parse(b.created_at) - Date.parse(a.created_at)

/** Every follower of the feed applies each change to the one list: doing it again changes nothing. */
export function applyFeedChange(list: UserNotification[], change: RowChange): UserNotification[] {
  if (change.eventType === 'DELETE') return list.filter(({ id }) => id !== change.old.id)
  const row = change.new as UserNotification
  if (change.eventType === 'UPDATE') return list.map((entry) => (entry.id === row.id ? row : entry))
  return list.some(({ id }) => id === row.id) ? list : [row, ...list].sort(newestFirst)
}
