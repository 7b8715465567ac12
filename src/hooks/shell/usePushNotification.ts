import { useEffect, useEffectEvent, useState } from 'react'

import { DEFAULT_CHANNEL } from '@/constants/notifications'
import { configureChannel } from '@/services/notifications/channels'
import {
  registerForPushNotificationsAsync,
  sendPushNotification,
  storePushToken,
} from '@/services/notifications/push-registration'
import { onNotificationReceived } from '@/services/platform/device/notifications'
import { useAuthStore } from '@/store/useAuthStore'
import { useNotificationSettingsStore } from '@/store/useNotificationSettingsStore'
import type { ReceivedNotification } from '@/types/notifications'

/** Empty until the device has registered; it does so again for each account. */
function usePushToken(): string {
  const userId = useAuthStore((state) => state.user?.id)
  const [pushToken, setPushToken] = useState('')
  useEffect(() => {
    let isCurrent = true
    registerForPushNotificationsAsync().then(
      (token) => {
        if (!token || !isCurrent) return
        setPushToken(token)
        if (userId) void storePushToken(userId)
      },
      (error) => console.warn('[POS Push] Failed to register', error),
    )
    return () => void (isCurrent = false)
  }, [userId])
  return pushToken
}

function useDefaultChannel(): void {
  useEffect(() => {
    // Pushes then arrive on the system's fallback channel.
    const configure = () => void configureChannel(DEFAULT_CHANNEL).catch(() => undefined)
    configure()
    return useNotificationSettingsStore.subscribe(configure)
  }, [])
}

/** `notification` is the last that arrived. Of two at once only `onReceived` hears both. */
export function usePushNotification(onReceived?: (notification: ReceivedNotification) => void) {
  const pushToken = usePushToken()
  useDefaultChannel()

  const [notification, setNotification] = useState<ReceivedNotification>()
  const receive = useEffectEvent((received: ReceivedNotification) => {
    setNotification(received)
    onReceived?.(received)
  })
  useEffect(() => onNotificationReceived((received) => receive(received)), [])

  return { pushToken, notification, sendPushNotification, registerForPushNotificationsAsync }
}
