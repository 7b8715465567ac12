import { nicknameOf } from '@/components/locations/location-texts'
import { Avatar } from '@/components/ui/Avatar'
import { Row } from '@/components/ui/layout'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { StatusBadge } from '@/components/ui/StatusBadge'
import type { Location } from '@/types/location'

export interface ShownLocation {
  location: Location
  isCurrent: boolean
}

export function LocationAvatar({ location, size }: { location: Location; size?: number }) {
  const name = nicknameOf(location)
  const [initial = 'L'] = name
  return <Avatar square name={name} initials={initial.toUpperCase()} size={size} />
}

export function LocationBadges({ location, isCurrent }: ShownLocation) {
  if (!location.is_default && !isCurrent) return null
  return (
    <Row gap="xs">
      {location.is_default && <StatusBadge label="Default" tone="primary" />}
      {isCurrent && <StatusBadge label="Active" tone="success" />}
    </Row>
  )
}

export function LocationRow({
  location,
  isCurrent,
  ...row
}: ShownLocation & { isSelected: boolean; onPress: () => void }) {
  return (
    <SettingRow
      {...row}
      leading={<LocationAvatar location={location} />}
      title={nicknameOf(location)}
      subtitle={location.business_name}
      note={<LocationBadges location={location} isCurrent={isCurrent} />}
    />
  )
}
