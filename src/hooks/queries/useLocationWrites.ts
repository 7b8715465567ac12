import { LocationService } from '@/services/domain/location-service'
import { useLocationStore } from '@/store/useLocationStore'
import type { NewLocation } from '@/types/location'

import { useWrite } from './useWrite'

const store = useLocationStore.getState

interface SavedLocation {
  id: string
  fields: NewLocation
  isNew: boolean
  userId: string
}

export const useSaveLocation = () =>
  useWrite({
    write: ({ id, fields, isNew, userId }: SavedLocation) =>
      isNew
        ? LocationService.createLocation({ ...fields, id }, userId)
        : LocationService.updateLocation(id, fields, userId),
    onDone(location) {
      const { locations, updateLocation, addLocation } = store()
      if (locations.some(({ id }) => id === location.id)) updateLocation(location.id, location)
      else addLocation(location)
    },
  })

export const useDeleteLocation = () =>
  useWrite({
    async write({ id, userId }: { id: string; userId: string }) {
      await LocationService.deleteLocation(id)
      // The list may fail to load.
      store().removeLocation(id)
      await store().loadLocations(userId)
    },
  })
