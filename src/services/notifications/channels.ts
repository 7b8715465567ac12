import { VIBRATION_PATTERNS } from '@/constants/notifications'
import { setNotificationChannel } from '@/services/platform/device/notifications'
import { type AlertSettings, useNotificationSettingsStore } from '@/store/useNotificationSettingsStore'
import type { NotificationChannel } from '@/types/notifications'

/** A stored value that this version does not know alerts rather than stays quiet. */
export function channelOf(id: string, settings: AlertSettings): NotificationChannel {
  const pattern = VIBRATION_PATTERNS[settings.vibrationPattern === 'short' ? 'short' : 'long']
  return {
    id,
    hasSound: settings.sound !== 'none',
    vibrationPattern: settings.vibrationEnabled ? pattern : [],
  }
}

/** Brings a channel in line with the settings as they are now. */
export async function configureChannel(id: string): Promise<NotificationChannel> {
  const channel = channelOf(id, useNotificationSettingsStore.getState())
  await setNotificationChannel(channel)
  return channel
}
