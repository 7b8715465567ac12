import { confirm } from '@/components/ui/confirm'
import { usePOSCart } from '@/hooks/usePOSCart'
import { useTimeout } from '@/hooks/useTimeout'
import { useCurrentLocation, useLocations } from '@/store/useLocationStore'
import type { Location } from '@/types/location'
import { placeNameOf } from '@/utils/location-names'

import { useRequestSwitch } from './useLocationChoice'

/** A start finds out by itself that its location was deleted, and moves on. */
const PATIENCE_MS = 1500

/**
 * Asks a running register to leave a location that was deleted on another one, anew after each sale: the backend moves
 * the open tickets of such a location to the first one, so that no list here has them. For the tabs alone: elsewhere a
 * guest may still wait for a receipt. Draws nothing.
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
      message: `"${nameOf(here)}", where this register works, was deleted on another one. Nobody else sees what is sold here. Its open tickets are at "${nameOf(first)}" now.`,
      confirmText: 'Switch',
      cancelText: 'Later',
    })
    if (mayLeave) await requestSwitch(first.id)
  }

  useTimeout(ask, isDeleted && !isSelling ? PATIENCE_MS : null)
  return null
}
