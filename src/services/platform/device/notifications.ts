import { isDevice } from 'expo-device'
import * as Notifications from 'expo-notifications'

import { VIBRATION_PATTERNS } from '@/constants/notifications'
import { settings } from '@/constants/settings'
import type {
  LocalNotification,
  NotificationChannel,
  NotificationPermission,
  ReceivedNotification,
} from '@/types/notifications'

// Without this, nothing shows while the app is in front.
Notifications.setNotificationHandler({
  handleNotification: async () => ({
    shouldShowBanner: true,
    shouldShowList: true,
    shouldPlaySound: true,
    shouldSetBadge: true,
  }),
})

export const getNotificationPermission = (): Promise<NotificationPermission> =>
  Notifications.getPermissionsAsync()

export const askForNotificationPermission = (): Promise<NotificationPermission> =>
  Notifications.requestPermissionsAsync()

/**
 * Android never changes the sound and vibration of a channel, not even after it was deleted. So every other choice
 * than the default is a channel of its own, with the same name.
 */
function systemIdOf({ id, hasSound, vibrationPattern }: NotificationChannel): string {
  const vibration = vibrationPattern.join('-') || 'still'
  if (hasSound && vibration === VIBRATION_PATTERNS.long.join('-')) return id
  return `${id}.${hasSound ? 'sound' : 'silent'}.${vibration}`
}

export async function setNotificationChannel(channel: NotificationChannel): Promise<void> {
  await Notifications.setNotificationChannelAsync(systemIdOf(channel), {
    name: channel.id,
    importance: Notifications.AndroidImportance.MAX,
    lightColor: '#FF231F7C',
    vibrationPattern: channel.vibrationPattern,
    // Null is silent, and without the field the system's own sound plays.
    ...(!channel.hasSound && { sound: null }),
  })
}

/** Call `setNotificationChannel` first. */
export async function showNotification(content: LocalNotification, channel: NotificationChannel) {
  const { hasSound: sound, vibrationPattern: vibrate } = channel
  await Notifications.scheduleNotificationAsync({
    // Android 7 has no channels and reads these.
    content: { ...content, sound, ...(vibrate.length > 0 && { vibrate }) },
    trigger: { channelId: systemIdOf(channel) },
  })
}

/** Returns the function that stops it. */
export function onNotificationReceived(listener: (notification: ReceivedNotification) => void): () => void {
  const subscription = Notifications.addNotificationReceivedListener(({ request: { identifier, content } }) =>
    listener({ identifier, title: content.title, body: content.body, receivedAt: Date.now() }),
  )
  return () => subscription.remove()
}

/** An emulator cannot receive them. */
export const canReceivePush = (): boolean => isDevice

/** Needs the network. */
export async function getPushToken(): Promise<string> {
  if (!settings.pushProjectId) throw new Error('Missing setting: EXPO_PUBLIC_PUSH_PROJECT_ID')
  return (await Notifications.getExpoPushTokenAsync({ projectId: settings.pushProjectId })).data
}
