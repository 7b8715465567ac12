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
  /** In turn, milliseconds of waiting and of vibrating. */
  vibrationPattern: number[]
}

export interface LocalNotification {
  title: string
  body: string
  data: NotificationData
}

/** From this app or a push notification. */
export interface ReceivedNotification {
  identifier: string
  title: string | null
  body: string | null
  /** Epoch milliseconds. */
  receivedAt: number
}
