import { nicknameOf } from '@/components/locations/location-texts'
import { Button } from '@/components/ui/Button'
import type { GlyphName } from '@/components/ui/glyph'
import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { Page } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import type { Location } from '@/types/location'
import { addressOf } from '@/utils/location-names'

import { LocationAvatar, LocationBadges, type ShownLocation } from './LocationRow'

interface LocationDetailsProps extends ShownLocation {
  canDelete: boolean
  onSwitch: () => unknown
  onEdit: () => unknown
  onDelete: () => unknown
}

function listFacts(location: Location) {
  const facts: { icon: GlyphName; text: string | null }[] = [
    { icon: 'document-text-outline', text: location.description },
    { icon: 'location-outline', text: addressOf(location) },
    { icon: 'call-outline', text: location.phone },
    { icon: 'mail-outline', text: location.email },
  ]
  return facts.filter(({ text }) => text)
}

export function LocationDetails({
  location,
  isCurrent,
  canDelete,
  onSwitch,
  onEdit,
  onDelete,
}: LocationDetailsProps) {
  const facts = listFacts(location)
  return (
    <Page>
      <Row gap="lg">
        <LocationAvatar location={location} size={64} />
        <Column fill gap="xs">
          <Label accessibilityRole="header" kind="title">
            {nicknameOf(location)}
          </Label>
          <LocationBadges location={location} isCurrent={isCurrent} />
          {location.business_name ? <Label tone="muted">{location.business_name}</Label> : null}
        </Column>
      </Row>
      {facts.length > 0 && (
        <Section rows>
          {facts.map(({ icon, text }) => (
            <Row key={icon} padding="lg">
              <Icon name={icon} tone="muted" />
              <Label fill>{text}</Label>
            </Row>
          ))}
        </Section>
      )}
      <Button icon="swap-horizontal" label="Switch to this Location" onPress={onSwitch} />
      <Row>
        <Button fill variant="secondary" label="Edit" onPress={onEdit} />
        {canDelete && <Button fill variant="danger" label="Delete" onPress={onDelete} />}
      </Row>
    </Page>
  )
}
