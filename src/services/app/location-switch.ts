import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { assertPosActionAllowed, PosActionBlockedError } from '@/services/domain/pos-policy/gate'
import { showAlert } from '@/services/platform/device/alert'
import { deviceEvents } from '@/services/platform/events'
import { queryClient } from '@/services/platform/query-client'
import { useLocationStore } from '@/store/useLocationStore'
import { usePOSDataStore } from '@/store/usePOSDataStore'
import { listUnfinishedSales, useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { Location } from '@/types/location'
import { messageOf, reasonOf } from '@/utils/errors'
import { placeNameOf } from '@/utils/location-names'
import { pause } from '@/utils/time'

import { invalidateLocationScopedCaches } from './cache-recovery'
import { preparePosPolicy } from './pos-policy-service/checks'

// Asking for a switch

export interface SwitchRequest {
  locationId: string
  /** The cart holds a ticket of the location that is left. */
  holdsTicket: boolean
  /** Asked last. A switch ends every screen, and empties the cart: its lines were priced and taxed for this location. */
  mayLeave?: () => Promise<boolean>
}

const nameOf = (location: Location) => placeNameOf(location, useLocationStore.getState().locations)

function tellNotSwitched(reason: string): void {
  const { currentLocation } = useLocationStore.getState()
  const place = currentLocation && `The register is at ${nameOf(currentLocation)}.`
  showAlert('Location not switched', [reason, place].filter(Boolean).join('\n'))
}

/**
 * A sale is booked at the location where it ends, so one that was begun here has to end here. Deposits wait for the
 * register's return, as their tickets do.
 */
function findUnfinishedSale(holdsTicket: boolean): string | null {
  if (listUnfinishedSales().length > 0) {
    return 'A split payment is partly paid. Finish it before switching locations.'
  }
  return holdsTicket ? 'The cart holds a ticket. Save, charge or clear it before switching locations.' : null
}

/** False when it does not come about: nothing has changed then, and nobody is clocked out. Never throws. */
export async function requestLocationSwitch(request: SwitchRequest): Promise<boolean> {
  const { locationId, holdsTicket, mayLeave } = request
  const { currentLocation, isSwitchingLocation, switchLocation } = useLocationStore.getState()
  try {
    assertPosActionAllowed('location.switch')
    if (isSwitchingLocation || locationId === currentLocation?.id) return true
    const unfinished = findUnfinishedSale(holdsTicket)
    if (unfinished) {
      showAlert('Sale in progress', unfinished)
      return false
    }
    if (mayLeave && !(await mayLeave())) return false
    await switchLocation(locationId)
    if (useLocationStore.getState().currentLocation?.id !== locationId) {
      tellNotSwitched('This location is no longer there.')
      return false
    }
    // The parts of a prepared split payment have the taxes of the previous location.
    useSplitPaymentStore.getState().setAside()
    return true
  } catch (error) {
    console.warn('[LocationSwitch] The switch was refused:', error)
    const isBlocked = error instanceof PosActionBlockedError
    tellNotSwitched(isBlocked ? 'Switching needs a connection to the server.' : reasonOf(error))
    return false
  }
}

// Carrying it out

export interface PendingLocationSwitch {
  targetLocationId: string
  targetLocation: Location
  previousLocation: Location | null
  /** The target, or the previous location while rolling back. */
  loadLocationId: string
  rollingBack: boolean
  /** Why the target could not be loaded. */
  failure?: string
}

const SCOPE_LOOKS = 10
const SCOPE_PAUSE_MS = 100

async function waitForScope(locationId: string): Promise<void> {
  for (let look = 0; look < SCOPE_LOOKS; look++) {
    if (getCurrentLocationId() === locationId) return
    await pause(SCOPE_PAUSE_MS)
  }
}

/** Runs beneath the cover, before each attempt to load. */
export async function prepareLocationLoad(
  { loadLocationId: locationId, rollingBack }: PendingLocationSwitch,
  userId: string | null,
): Promise<{ success: boolean; error?: string }> {
  if (!userId) return { success: false, error: 'Authentication is required to switch locations' }
  try {
    await invalidateLocationScopedCaches({
      queryClient,
      userId,
      clearTeamData: true,
      clockOutActiveSessions: !rollingBack,
    })
    await waitForScope(locationId)
    await preparePosPolicy({ userId, locationId })
    return { success: true }
  } catch (error) {
    console.error('[LocationSwitchHandler] Failed to prepare location load:', error)
    return { success: false, error: messageOf(error, 'Location preparation failed') }
  }
}

/** Makes the previous location current again, and returns the switch that loads it. */
export function rollBack(
  pending: PendingLocationSwitch,
  previous: Location,
  failure?: string,
): PendingLocationSwitch {
  console.warn('[LocationSwitchHandler] Target load failed; restoring previous location')
  useLocationStore.getState().setCurrentLocation(previous)
  return { ...pending, loadLocationId: previous.id, rollingBack: true, failure }
}

function finish({ targetLocationId }: PendingLocationSwitch, success: boolean, restored?: Location | null) {
  usePOSDataStore.getState().setInitialDataLoaded(success || Boolean(restored))
  useLocationStore.getState().clearSwitchingState()
  deviceEvents.emit('location_switch_complete', {
    locationId: targetLocationId,
    success,
    ...(restored && { restoredLocationId: restored.id }),
  })
}

/** One of the two locations is loaded. */
export function finishLocationSwitch(pending: PendingLocationSwitch): void {
  if (!pending.rollingBack) return finish(pending, true)
  finish(pending, false, pending.previousLocation)
  const reason = reasonOf(pending.failure)
  tellNotSwitched(`${nameOf(pending.targetLocation)} could not be loaded: ${reason}`)
}

/** For a sign-out during a switch. If it has emptied the store already, the account's location must not return to it. */
export function abandonLocationSwitch(pending: PendingLocationSwitch): void {
  const { isSwitchingLocation, setCurrentLocation } = useLocationStore.getState()
  const restored = isSwitchingLocation ? pending.previousLocation : null
  if (restored) setCurrentLocation(restored)
  finish(pending, false, restored)
}
