import type {
  LocalNotification,
  NotificationChannel,
  NotificationPermission,
  ReceivedNotification,
} from '@/types/notifications'

import { randomUUID } from './random'

const listeners = new Set<(notification: ReceivedNotification) => void>()

/** Some browsers have no notifications at all. */
export async function getNotificationPermission(): Promise<NotificationPermission> {
  const permission = typeof Notification === 'undefined' ? 'denied' : Notification.permission
  return { granted: permission === 'granted', canAskAgain: permission === 'default' }
}

export async function askForNotificationPermission(): Promise<NotificationPermission> {
  await Notification.requestPermission()
  return getNotificationPermission()
}

/** A browser has no channels. Each notification says whether it is silent. */
export async function setNotificationChannel(): Promise<void> {}

export async function showNotification(
  { title, body, data }: LocalNotification,
  channel: NotificationChannel,
) {
  const shown = new Notification(title, { body, data, silent: !channel.hasSound })
  shown.onclick = () => window.focus()
  const received = { identifier: randomUUID(), title, body, receivedAt: Date.now() }
  for (const listener of listeners) listener(received)
}

export function onNotificationReceived(listener: (notification: ReceivedNotification) => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export const canReceivePush = (): boolean => false

export async function getPushToken(): Promise<string> {
  throw new Error('A browser cannot receive push notifications')
}
