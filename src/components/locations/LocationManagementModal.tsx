import { useState } from 'react'
import { SafeAreaView } from 'react-native-safe-area-context'

import { IconButton } from '@/components/ui/IconButton'
import { QueryList } from '@/components/ui/list/QueryList'
import { ModalLayer } from '@/components/ui/ModalLayer'
import { MasterDetail } from '@/components/ui/screen/MasterDetail'
import { RowCount } from '@/components/ui/screen/RowCount'
import { ScreenHeader } from '@/components/ui/screen/ScreenHeader'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { usePalette } from '@/hooks/theme/usePalette'
import { useCurrentLocation } from '@/store/useLocationStore'
import type { Location } from '@/types/location'
import { pause } from '@/utils/time'

import { searchLocations } from './location-texts'
import { DeleteLocationDialog } from './manager/DeleteLocationDialog'
import { LocationDetails } from './manager/LocationDetails'
import { LocationRow } from './manager/LocationRow'
import { useFreshLocations, useRequestSwitch } from './useLocationChoice'

const CLOSE_DELAY_MS = 500

interface LocationManagementModalProps {
  onClose: () => void
  onCreateLocation: () => void
  onEditLocation: (location: Location) => void
}

/** Mounted only while it is open, and never across a switch: it starts with the whole list. */
export function LocationManagementModal({
  onClose,
  onCreateLocation,
  onEditLocation,
}: LocationManagementModalProps) {
  const { background } = usePalette()
  const isTablet = useIsTablet()
  const may = usePermissionGuard('settings')
  const currentId = useCurrentLocation()?.id
  const { locations, isLoading, reload } = useFreshLocations()
  const requestSwitch = useRequestSwitch()
  // On a phone the details would cover the list.
  const [selectedLocationId, select] = useState(isTablet ? currentId : undefined)
  const [searchText, setSearchText] = useState('')
  const [locationToDelete, setLocationToDelete] = useState<Location | null>(null)

  const found = searchLocations(locations, searchText)
  const selected = locations.find(({ id }) => id === selectedLocationId)
  const back = selected && !isTablet ? () => select(undefined) : undefined

  async function handleSwitchLocation(locationId: string) {
    if (!(await requestSwitch(locationId))) return
    await pause(CLOSE_DELAY_MS)
    onClose()
  }

  const list = (
    <QueryList
      query={{ data: locations, isPending: isLoading, isError: false, refetch: reload }}
      rows={isLoading ? [] : found}
      keyOf={({ id }) => id}
      search={{ placeholder: 'Search', value: searchText, onChange: setSearchText }}
      empty={{ iconName: 'location-outline', title: 'No locations' }}
      renderRow={(location) => (
        <LocationRow
          location={location}
          isCurrent={location.id === currentId}
          isSelected={location.id === selectedLocationId}
          onPress={() => select(location.id)}
        />
      )}
    />
  )
  const details = selected && (
    <LocationDetails
      location={selected}
      isCurrent={selected.id === currentId}
      canDelete={locations.length > 1 && selected.id !== currentId}
      onSwitch={() => handleSwitchLocation(selected.id)}
      onEdit={() => may('update') && onEditLocation(selected)}
      onDelete={() => may('delete') && setLocationToDelete(selected)}
    />
  )

  return (
    <ModalLayer label="Locations" transparent={false} onRequestClose={back ?? onClose}>
      <SafeAreaView style={{ flex: 1, backgroundColor: background }}>
        <ScreenHeader
          title="Locations"
          onBack={back}
          onClose={back ? undefined : onClose}
          actions={
            <IconButton icon="add" label="Add location" onPress={() => may('update') && onCreateLocation()} />
          }
        />
        <MasterDetail
          master={list}
          detail={details}
          placeholder={<RowCount count={found.length} one="Location" many="Locations" />}
          onCloseDetail={() => select(undefined)}
        />
      </SafeAreaView>
      {locationToDelete && (
        <DeleteLocationDialog location={locationToDelete} onClose={() => setLocationToDelete(null)} />
      )}
    </ModalLayer>
  )
}
