import { settings } from '@/constants/settings'

/** Where push messages are posted. Throws when there is no relay. */
export function getPushRelayAddress(): string {
  if (!settings.pushRelayUrl) throw new Error('Missing setting: EXPO_PUBLIC_PUSH_RELAY_URL')
  return `${settings.pushRelayUrl.replace(/\/+$/, '')}/--/api/v2/push/send`
}
