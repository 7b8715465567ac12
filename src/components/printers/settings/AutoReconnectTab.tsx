/*
 * Presents the auto-reconnect switch, the state of the service, recent connection events and a
 * fixed explanation. It holds no state: settings, events and handlers all arrive as props shaped
 * by useAutoReconnect. The switch and the two buttons only call those handlers, and what they
 * change shows up when new props come in.
 */
import { Button } from '@/components/ui/Button'
import { SwitchRow } from '@/components/ui/form/SwitchRow'
import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { Card, Row } from '@/components/ui/layout'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import type { PrinterReconnectionEvent } from '@/services/domain/printing/auto-reconnect'

import type { AutoReconnect } from './useAutoReconnect'

/**
 * Each entry carries its own bullet, because the lines are joined with line breaks into a single
 * label and not rendered as a list.
 */
const HOW_IT_WORKS = [
  '• The app automatically checks for disconnected printers every 20 seconds',
  '• When a saved printer becomes available, it will automatically reconnect',
  '• Failed connections are retried up to 3 times with increasing delays',
  "• You'll see real-time notifications about connection attempts",
  '• Turn off your printer or move out of range to see it disconnect',
  '• Turn it back on to see automatic reconnection in action',
]

/**
 * Copes with settings that are not there yet: the switch then shows off and the status card is
 * left out. The activity section likewise appears only once there is an event, so no empty heading
 * is shown.
 */
export function AutoReconnectTab({
  settings,
  events,
  handleToggleAutoReconnect,
  handleForceCheck,
  handleUpdateStatus,
}: AutoReconnect) {
  return (
    <>
      <Section rows>
        <SwitchRow
          title="Auto-Reconnect"
          subtitle="Automatically reconnect to saved printers when they become available"
          value={settings?.enabled ?? false}
          onChange={handleToggleAutoReconnect}
        />
      </Section>
      {settings && (
        <Section title="Service Status">
          <Card gap="sm">
            <Row gap="sm">
              <Icon
                name={settings.enabled ? 'checkmark-circle' : 'pause-circle'}
                tone={settings.enabled ? 'success' : 'warning'}
              />
              <Label kind="strong">{`Auto-reconnect is ${settings.enabled ? 'enabled' : 'disabled'}`}</Label>
            </Row>
            <Label tone="muted">{`Service running: ${settings.isRunning ? 'Yes' : 'No'}`}</Label>
            <Label tone="muted">{`Check interval: ${settings.checkInterval} seconds`}</Label>
            <Label tone="muted">{`Max retries: ${settings.maxRetries}`}</Label>
            <Row>
              <Button compact fill label="Check Now" onPress={handleForceCheck} />
              <Button compact fill variant="secondary" label="Update Status" onPress={handleUpdateStatus} />
            </Row>
          </Card>
        </Section>
      )}
      {events.length > 0 && (
        <Section rows title="Recent Activity">
          {events.map((event, index) => (
            <EventRow key={index} {...event} />
          ))}
        </Section>
      )}
      <Section title="How it works">
        <Label tone="muted">{HOW_IT_WORKS.join('\n')}</Label>
      </Section>
    </>
  )
}

/**
 * The props are the event itself, spread by the tab, so a field has to be added to the event type
 * before it can be used here.
 */
function EventRow({ printerName, status, error, timestamp }: PrinterReconnectionEvent) {
  // Looks up text, icon and tone by status. The table has to cover each status of the event type,
  // since the result is destructured straight away and an unknown status would throw.
  const { text, icon, tone } = (
    {
      attempting: { text: `Connecting to ${printerName}...`, icon: 'hourglass-outline', tone: 'warning' },
      success: {
        text: `Successfully connected to ${printerName}`,
        icon: 'checkmark-circle',
        tone: 'success',
      },
      failed: { text: `Failed to connect to ${printerName}`, icon: 'close-circle', tone: 'danger' },
    } as const
  )[status]
  // An error is appended to the text whatever the status: a failed event for "Bar" with the error
  // "timeout" reads "Failed to connect to Bar: timeout". Only the time of day is shown, so events
  // from different days look alike.
  return (
    <SettingRow
      leading={<Icon name={icon} tone={tone} />}
      title={error ? `${text}: ${error}` : text}
      subtitle={new Date(timestamp).toLocaleTimeString()}
    />
  )
}
