import { useState } from 'react'

import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { Card, Column, Row } from '@/components/ui/layout'
import { Waiting } from '@/components/ui/list/QueryView'
import { OfflineIndicator } from '@/components/ui/OfflineIndicator'
import { Page } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { useNetwork } from '@/services/platform/network-handler'
import { isReachableState } from '@/services/platform/online'
import { useCurrentLocation } from '@/store/useLocationStore'
import type { Location } from '@/types/location'
import { addressOf } from '@/utils/location-names'

import { nicknameOf } from './location-texts'
import { useFreshLocations, useRequestSwitch } from './useLocationChoice'

/** Moves the register with one tap. Mounted only while it is open. */
export function SwitcherModal({ onClose }: { onClose: () => void }) {
  const isOnline = isReachableState(useNetwork())
  const current = useCurrentLocation()
  const { locations, isLoading } = useFreshLocations()
  const requestSwitch = useRequestSwitch()
  const [switching, setSwitching] = useState(false)
  const others = locations.filter(({ id }) => id !== current?.id)

  async function select(locationId: string) {
    setSwitching(true)
    await requestSwitch(locationId)
    onClose()
  }

  return (
    <CenteredModalSheet
      visible
      title={switching ? 'Switching locations' : 'Select location'}
      size="compact"
      fitsContent
      closesAtTap
      onClose={onClose}
    >
      {switching ? (
        <Waiting text="Switching locations" />
      ) : (
        <Page>
          {!isOnline && (
            <OfflineIndicator
              customMessage="Location switching is unavailable while offline."
              style={{ margin: 0 }}
            />
          )}
          {current && <CurrentLocation location={current} />}
          {isLoading && others.length === 0 ? (
            <Waiting text="Loading locations..." />
          ) : (
            <Others locations={others} disabled={!isOnline} onSelect={select} />
          )}
        </Page>
      )}
    </CenteredModalSheet>
  )
}

function CurrentLocation({ location }: { location: Location }) {
  return (
    <Card>
      <Row>
        <Column fill gap="xs">
          <Label kind="overline" tone="muted" style={{ textTransform: 'uppercase' }}>
            Current location
          </Label>
          <Label kind="heading" numberOfLines={2}>
            {nicknameOf(location)}
          </Label>
        </Column>
        <Icon name="checkmark-circle" size={24} tone="success" />
      </Row>
    </Card>
  )
}

interface OthersProps {
  locations: Location[]
  disabled: boolean
  onSelect: (locationId: string) => unknown
}

function Others({ locations, disabled, onSelect }: OthersProps) {
  if (locations.length === 0) {
    return (
      <Label tone="muted" center>
        No other locations
      </Label>
    )
  }
  return (
    <Section rows>
      {locations.map((location) => (
        <SettingRow
          key={location.id}
          icon="storefront-outline"
          title={nicknameOf(location)}
          subtitle={location.nickname ? undefined : (addressOf(location) ?? undefined)}
          disabled={disabled}
          onPress={() => onSelect(location.id)}
        />
      ))}
    </Section>
  )
}
