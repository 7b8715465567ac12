import type {
  LocalNotification,
  NotificationChannel,
  NotificationPermission,
  ReceivedNotification,
} from '@/types/notifications'

import { randomUUID } from './random'

/** Node shows no notifications. Tests set the answers here, and see what would have been shown. */
export const notificationState = {
  permission: { granted: true, canAskAgain: true } as NotificationPermission,
  grantsWhenAsked: true,
  timesAsked: 0,
  /** Null on a device that cannot receive push notifications. */
  pushToken: null as string | null,
  channels: new Map<string, NotificationChannel>(),
  shown: [] as (LocalNotification & { channel: NotificationChannel })[],
}

const listeners = new Set<(notification: ReceivedNotification) => void>()

export const getNotificationPermission = async () => notificationState.permission

export async function askForNotificationPermission(): Promise<NotificationPermission> {
  notificationState.timesAsked++
  notificationState.permission = { granted: notificationState.grantsWhenAsked, canAskAgain: false }
  return notificationState.permission
}

export async function setNotificationChannel(channel: NotificationChannel): Promise<void> {
  notificationState.channels.set(channel.id, channel)
}

/** Acts as if a push notification had arrived. */
export function receiveNotification({ title, body }: Pick<ReceivedNotification, 'title' | 'body'>): void {
  const received = { identifier: randomUUID(), title, body, receivedAt: Date.now() }
  for (const listener of listeners) listener(received)
}

export async function showNotification(content: LocalNotification, channel: NotificationChannel) {
  notificationState.shown.push({ ...content, channel })
  receiveNotification(content)
}

export function onNotificationReceived(listener: (notification: ReceivedNotification) => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export const canReceivePush = (): boolean => notificationState.pushToken !== null

export async function getPushToken(): Promise<string> {
  if (!notificationState.pushToken) throw new Error('This device has no push token')
  return notificationState.pushToken
}
