import { showAlert } from '@/services/platform/device/alert'
import { useLocationStore } from '@/store/useLocationStore'
import type { Location } from '@/types/location'
import { placeNameOf } from '@/utils/location-names'

import { hasValidatedStartupCache } from './cache'
import { NO_SERVER } from './preload'
import { shouldPromptForLocationSelection } from './rules'

interface Session {
  userId: string | null
  /** Counts the sign-ins since the app was opened. */
  signInVersion: number
}

export type LocationDecision =
  | { next: 'ask' }
  /** Without an id, the load finds or creates a location. */
  | { next: 'load'; locationId: string | null }
  | { next: 'fail'; error: string }

/** Nobody must sell at another location unawares. */
function tellDeleted(deleted: Location): void {
  const { currentLocation: now, locations } = useLocationStore.getState()
  const nameOf = (location: Location) => placeNameOf(location, [...locations, deleted])
  const place =
    now && now.id !== deleted.id
      ? `The register is at "${nameOf(now)}" now.`
      : 'Its open tickets are at another location now.'
  showAlert(
    'Location Deleted',
    `"${nameOf(deleted)}", where this register worked, was deleted on another one. ${place}`,
  )
}

/** Finds out at which location the register opens. `remembered` is where it was before. */
export function createLocationFinder() {
  let handledSignInVersion = 0
  let isListFresh = false

  /** A register that can open from its cache does so at once, and reads the list of locations later. */
  async function readList(remembered: Location | null, userId: string, signInVersion: number): Promise<void> {
    const startedAt = Date.now()
    const isRestored = signInVersion <= handledSignInVersion && remembered?.user_id === userId
    const opensFromCache = isRestored && (await hasValidatedStartupCache(userId, remembered.id))
    if (!opensFromCache) await useLocationStore.getState().loadLocations(userId)
    isListFresh = !opensFromCache && !useLocationStore.getState().error
    console.log(`[StartupTiming] locationHydrateMs=${Date.now() - startedAt}`)
  }

  /** Unless somebody has to be asked, the location becomes the current one. */
  function decide(remembered: Location | null, { userId, signInVersion }: Session): LocationDecision {
    const { locations, currentLocation, error, setCurrentLocation } = useLocationStore.getState()
    // The load would choose the owner's default location, which may be another shop.
    if (error && !currentLocation && locations.length === 0) return { next: 'fail', error: NO_SERVER }
    const existing = locations.find(({ id }) => id === remembered?.id)
    const mustAsk = shouldPromptForLocationSelection({
      locationCount: locations.length,
      hasValidPersistedLocation: Boolean(existing),
      signInVersion,
      handledSignInVersion,
    })
    handledSignInVersion = signInVersion
    const location = existing ?? (locations.length === 1 ? locations[0] : undefined)
    if (location && !mustAsk) setCurrentLocation(location)
    if (remembered?.user_id === userId && !existing && locations.length > 0) tellDeleted(remembered)
    return mustAsk ? { next: 'ask' } : { next: 'load', locationId: location?.id ?? null }
  }

  /** Decides again once the list was read after the start. Null when the register can stay where it is. */
  function checkCurrent(session: Session): LocationDecision | null {
    const { locations, currentLocation, setCurrentLocation, error } = useLocationStore.getState()
    if (error || !locations.length) return null
    isListFresh = true
    const existing = locations.find(({ id }) => id === currentLocation?.id)
    if (!existing) return decide(currentLocation, session)
    setCurrentLocation(existing)
    return null
  }

  return { readList, decide, checkCurrent, isListFresh: () => isListFresh }
}
