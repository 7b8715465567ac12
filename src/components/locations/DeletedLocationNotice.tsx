import { confirm } from '@/components/ui/confirm'
import { usePOSCart } from '@/hooks/usePOSCart'
import { useTimeout } from '@/hooks/useTimeout'
import { useCurrentLocation, useLocations } from '@/store/useLocationStore'
import type { Location } from '@/types/location'
import { placeNameOf } from '@/utils/location-names'

import { useRequestSwitch } from './useLocationChoice'

/** Right after a start, the register leaves a deleted location by itself within this time. */
const PATIENCE_MS = 1500

/**
 * Asks the operator to leave a location that was deleted on another register, again after each sale. Its open tickets
 * are at another location by now, and missing in the lists here. Only over the tabs: on other screens a guest may be
 * waiting for a receipt.
 */
export function DeletedLocationNotice() {
  const here = useCurrentLocation()
  const locations = useLocations()
  const isSelling = usePOSCart(({ items }) => items.length > 0)
  const requestSwitch = useRequestSwitch()
  const [first] = locations
  const isDeleted = here && first && !locations.some(({ id }) => id === here.id)

  async function ask() {
    if (!here || !first) return
    const nameOf = (location: Location) => placeNameOf(location, [...locations, here])
    const mayLeave = await confirm({
      title: 'Location Deleted',
      message: `"${nameOf(here)}", where this register works, was deleted on another one. Its open tickets are at another location now, and nobody else sees what is sold here. Switch to "${nameOf(first)}"?`,
      confirmText: 'Switch',
      cancelText: 'Later',
    })
    if (mayLeave) await requestSwitch(first.id)
  }

  useTimeout(ask, isDeleted && !isSelling ? PATIENCE_MS : null)
  return null
}
