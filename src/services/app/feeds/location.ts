import { LocationService } from '@/services/domain/location-service'
import { followChanges } from '@/services/platform/change-feed'
import { showAlert } from '@/services/platform/device/alert'
import { supabase } from '@/services/platform/supabase'
import { useLocationStore } from '@/store/useLocationStore'
import { placeNameOf } from '@/utils/location-names'

/** Tells when the location that this register works at was deleted on another one. Gives the function that ends this. */
export const followLocation = (userId: string, locationId: string): (() => void) =>
  followChanges({
    name: `location-${locationId}`,
    tables: [{ table: 'pos_locations', filter: `id=eq.${locationId}` }],
    async onBurst() {
      const here = { id: locationId, is_active: true }
      const { data } = await supabase.from('pos_locations').select('id').match(here).throwOnError()
      if (data.length > 0) return
      const locations = await LocationService.getLocations(userId)
      const { currentLocation, locations: known, setLocations } = useLocationStore.getState()
      if (currentLocation?.id !== locationId || locations.some(({ id }) => id === locationId)) return
      const name = placeNameOf(currentLocation, known)
      setLocations(locations)
      showAlert(
        'Location Deleted',
        `"${name}", where this register works, was deleted on another one. Nobody else sees what is sold here. Finish this sale, then switch to another location, or start the register again.`,
      )
    },
  })
