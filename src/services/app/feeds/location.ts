import { LocationService } from '@/services/domain/location-service'
import { followChanges } from '@/services/platform/change-feed'
import { showAlert } from '@/services/platform/device/alert'
import { useLocationStore } from '@/store/useLocationStore'
import { placeNameOf } from '@/utils/location-names'

/**
 * Keeps the names and addresses that receipts have, and tells when the location that this register works at was
 * deleted on another one. Gives the function that ends this.
 */
export const followLocation = (userId: string, locationId: string): (() => void) =>
  followChanges({
    name: `location-${locationId}`,
    tables: [{ table: 'pos_locations', filter: `user_id=eq.${userId}` }],
    async onBurst() {
      const locations = await LocationService.getLocations(userId)
      const { currentLocation, locations: known, setLocations, updateLocation } = useLocationStore.getState()
      if (currentLocation?.id !== locationId) return
      setLocations(locations)
      const here = locations.find(({ id }) => id === locationId)
      if (here) return updateLocation(locationId, here)
      // Told once, however often the others change.
      if (!known.some(({ id }) => id === locationId)) return
      showAlert(
        'Location Deleted',
        `"${placeNameOf(currentLocation, known)}", where this register works, was deleted on another one. Nobody else sees what is sold here. Finish this sale, then switch to another location, or start the register again.`,
      )
    },
  })
