import { settings } from '@/constants/settings'

/** The address to which push notifications are sent. Throws when there is none. */
export function getPushRelayAddress(): string {
  if (!settings.pushRelayUrl) throw new Error('Missing setting: EXPO_PUBLIC_PUSH_RELAY_URL')
  return `${settings.pushRelayUrl.replace(/\/+$/, '')}/--/api/v2/push/send`
}
