import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { Label } from '@/components/ui/Label'
import { Notice } from '@/components/ui/Notice'
import { OfflineIndicator } from '@/components/ui/OfflineIndicator'
import { Page, Screen } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { usePushNotification } from '@/hooks/shell/usePushNotification'
import { handleBack } from '@/services/domain/app-functions'
import { canReceivePush } from '@/services/platform/device/notifications'
import { useNetwork } from '@/services/platform/network-handler'
import { isReachableState } from '@/services/platform/online'
import type { ReceivedNotification } from '@/types/notifications'

import { AlertSettings } from './settings/AlertSettings'
import { CategorySettings } from './settings/CategorySettings'

/** How this device alerts, with a test push and what arrives meanwhile. */
export function PushNotification() {
  const isOnline = isReachableState(useNetwork())
  const [received, setReceived] = useState<ReceivedNotification[]>([])
  const { pushToken, sendPushNotification } = usePushNotification((notification) =>
    setReceived((earlier) => [...earlier, notification]),
  )

  function sendTest() {
    if (!pushToken) return
    sendPushNotification(pushToken).catch((error) =>
      console.warn('[POS Push] Failed to send the test', error),
    )
  }

  return (
    <Screen title="Notifications" onBack={handleBack}>
      <Page>
        <Button label="Send" icon="paper-plane-outline" onPress={sendTest} />
        {!canReceivePush() && <Notice text="Push notifications reach only the app on an Android device." />}
        {!isOnline && (
          <OfflineIndicator
            customMessage="You're offline. Notification delivery and remote sync are unavailable."
            style={{ margin: 0 }}
          />
        )}
        <AlertSettings />
        <CategorySettings />
        <Section title="Received Notifications" rows={received.length > 0}>
          {received.length === 0 && <Label tone="muted">No notifications yet</Label>}
          {received.map(({ identifier, receivedAt, title, body }) => (
            <SettingRow
              key={`${identifier}-${receivedAt}`}
              title={title || 'No Title'}
              subtitle={body || 'No Message'}
              note={
                <Label kind="caption" tone="muted">
                  {new Date(receivedAt).toLocaleString()}
                </Label>
              }
            />
          ))}
        </Section>
      </Page>
    </Screen>
  )
}
