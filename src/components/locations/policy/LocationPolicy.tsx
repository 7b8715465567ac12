import { ActivityIndicator } from 'react-native'

import { confirm, type Question } from '@/components/ui/confirm'
import { EmptyState } from '@/components/ui/EmptyState'
import { SwitchRow } from '@/components/ui/form/SwitchRow'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { Waiting } from '@/components/ui/list/QueryView'
import { Notice } from '@/components/ui/Notice'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { StatusBadge } from '@/components/ui/StatusBadge'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { usePosPolicies, useSetPosPolicyEnabled } from '@/hooks/queries/usePosPolicies'
import { useIsOnline } from '@/hooks/useIsOnline'
import { usePosRuntimePolicy } from '@/store/usePosRuntimePolicyStore'
import type { Location } from '@/types/location'
import { reasonOf } from '@/utils/errors'

const POLICY = {
  icon: 'shield-checkmark-outline',
  title: 'POS security & offline',
  subtitle:
    'Protect this register when unattended and control how it operates without an internet connection.',
} as const

/** Without the policy, nothing ends a register's sales offline. */
const EFFECTS = [
  {
    icon: 'lock-closed-outline',
    title: 'Automatic employee PIN lock',
    subtitle: 'After 40 seconds without POS activity',
    whenOff: 'OFF',
  },
  {
    icon: 'cloud-offline-outline',
    title: 'Full offline operation',
    subtitle: 'Available for up to 24 hours',
    whenOff: 'No limit',
  },
  {
    icon: 'time-outline',
    title: 'Restricted offline operation',
    subtitle: 'Continues for another 48 hours',
    whenOff: 'No limit',
  },
] as const

const questionFor = (name: string, enabled: boolean): Question =>
  enabled
    ? {
        title: 'Enable enterprise POS policy?',
        message: `${name} will use the 40-second employee PIN lock and bounded offline windows.`,
        confirmText: 'Enable',
      }
    : {
        title: 'Disable enterprise POS policy?',
        message: `${name} will return to the legacy resume behavior. Existing shifts and queued transactions are preserved.`,
        confirmText: 'Disable',
        isDestructive: true,
      }

export function LocationPolicy({ userId, location }: { userId: string; location: Location }) {
  const { id: locationId, name, is_default } = location
  const isOnline = useIsOnline()
  const may = usePermissionGuard('settings')
  const query = usePosPolicies(userId, [locationId])
  const onDevice = usePosRuntimePolicy()
  const change = useSetPosPolicyEnabled()
  const read = query.data?.get(locationId)
  // The device's copy may be newer than the last read, as after a change on another register.
  const { enabled: isOn } = read && read.version > onDevice.version ? read : onDevice

  async function ask(enabled: boolean) {
    if (may('update') && (await confirm(questionFor(name, enabled))))
      change.mutate({ userId, locationId, enabled })
  }

  if (query.isLoading && isOnline) return <Waiting text="Loading security settings…" />
  if (query.isError) {
    return (
      <EmptyState
        iconName="alert-circle-outline"
        title="Security settings unavailable"
        subtitle={reasonOf(query.error, 'The settings could not be loaded.')}
        actionIcon="refresh"
        actionLabel="Try again"
        onAction={query.refetch}
      />
    )
  }
  return (
    <>
      <Section rows>
        <Row padding="lg">
          <Column fill gap="xs">
            <Label kind="overline" tone="muted">
              ACTIVE LOCATION
            </Label>
            <Label kind="heading">{name}</Label>
          </Column>
          {is_default && <StatusBadge label="Default" tone="primary" />}
        </Row>
        {change.isPending ? (
          <SettingRow {...POLICY} trailing={<ActivityIndicator accessibilityLabel="Saving" />} />
        ) : (
          <SwitchRow
            {...POLICY}
            accessibilityLabel={`${name} POS security and offline policy`}
            value={isOn}
            disabled={!isOnline}
            onChange={ask}
          />
        )}
        {EFFECTS.map(({ whenOff, ...effect }) => (
          <SettingRow
            key={effect.title}
            {...effect}
            trailing={<StatusBadge label={isOn ? 'ON' : whenOff} tone={isOn ? 'success' : 'muted'} />}
          />
        ))}
      </Section>
      {change.isError && <Notice tone="danger" text={reasonOf(change.error, 'The policy update failed.')} />}
    </>
  )
}
