import type { Database, Json } from './database'

export type NotificationCategory = 'ticket.received' | 'online-order.received' | 'system.info'

export type NotificationData = Record<string, Json | undefined>

/** An entry of the activity feed. */
export type UserNotification = Omit<
  Database['public']['Tables']['user_notifications']['Row'],
  'user_id' | 'updated_at'
>

export interface NotificationPermission {
  granted: boolean
  canAskAgain: boolean
}

/** How one kind of notification alerts. */
export interface NotificationChannel {
  id: string
  hasSound: boolean
  /** Milliseconds of waiting and vibrating in turn. */
  vibrationPattern: number[]
}

export interface LocalNotification {
  title: string
  body: string
  data: NotificationData
}

/** Local or pushed. */
export interface ReceivedNotification {
  identifier: string
  title: string | null
  body: string | null
  /** Epoch milliseconds. */
  receivedAt: number
}
