import { LocationService } from '@/services/domain/location-service'
import { followChanges } from '@/services/platform/change-feed'
import { useLocationStore } from '@/store/useLocationStore'

/** Keeps the locations up to date: receipts name them, and the register's own may have been deleted. */
export const followLocation = (userId: string, locationId: string): (() => void) =>
  followChanges({
    name: `location-${locationId}`,
    tables: [{ table: 'pos_locations', filter: `user_id=eq.${userId}` }],
    async onBurst() {
      const locations = await LocationService.getLocations(userId)
      const { currentLocation, setLocations, updateLocation } = useLocationStore.getState()
      if (currentLocation?.id !== locationId) return
      setLocations(locations)
      const here = locations.find(({ id }) => id === locationId)
      if (here) updateLocation(locationId, here)
    },
  })
