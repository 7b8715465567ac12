import { useEffect, useEffectEvent, useRef, useState } from 'react'

import { useAuth } from '@/hooks/useAuth'
import { useStartupTransition } from '@/hooks/shell/useStartupTransition'
import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { ensureTeamSessionReady } from '@/services/domain/team-session-readiness'
import { appEvents, deviceEvents } from '@/services/platform/events'
import { useCurrentLocation } from '@/store/useLocationStore'
import { useClockGateHasTeamMembers, useTeamStore } from '@/store/useTeamStore'
import { isRecoveryTimeoutError } from '@/utils/recovery-timeout'

type Trigger = 'initialCheck' | 'teamMemberChanged' | 'locationSwitch' | 'manual'

/** Asks for the PIN pad when the current location turns out to need a clock-in. */
export function useTeamMemberCheck() {
  const gateHasTeamMembers = useClockGateHasTeamMembers()
  const locationId = useCurrentLocation()?.id
  const { user, session } = useAuth()
  const { loadingScreenActive } = useStartupTransition()
  const [isCheckingTeamMembers, setChecking] = useState(true)
  const [shouldShowClockModal, setShouldShow] = useState(false)
  /** A request stands until it is withdrawn: several checks at once raise one. */
  const isRequested = useRef(false)

  const request = (show: boolean, trigger: string) => {
    console.log(
      `[useTeamMemberCheck] setShouldShowClockModalSafe called: ${show}, trigger: ${trigger}, modalShown: ${isRequested.current}`,
    )
    if (show && isRequested.current) {
      console.log('[useTeamMemberCheck] Modal already shown, ignoring duplicate request')
      return
    }
    isRequested.current = show
    setShouldShow(show)
  }

  const check = async (trigger: Trigger) => {
    if (loadingScreenActive || !user || !session) {
      setChecking(false)
      return
    }
    const wasGated = useTeamStore.getState().clockGateHasTeamMembers
    setChecking(true)
    try {
      const status = await ensureTeamSessionReady({ locationId: getCurrentLocationId(), nonBlocking: true })
      if (status.requiresClockIn) request(true, trigger)
    } catch (error) {
      if (isRecoveryTimeoutError(error)) {
        console.warn(`[useTeamMemberCheck] ${error.message}; preserving the cached clock gate`)
      } else {
        console.error('[useTeamMemberCheck] Error checking team members:', error)
      }
      if (wasGated && !isRequested.current) request(true, `${trigger}:stickyFallback`)
    }
    setChecking(false)
  }

  const onInitialCheck = useEffectEvent(() => void check('initialCheck'))
  useEffect(() => {
    // Later, so that a user and a session that change together are checked once.
    const timer = setTimeout(() => onInitialCheck())
    return () => clearTimeout(timer)
  }, [gateHasTeamMembers, locationId, loadingScreenActive, user, session])

  const onTeamMemberChanged = useEffectEvent(() => {
    console.log('[useTeamMemberCheck] Team members changed, rechecking...')
    void check('teamMemberChanged')
  })
  const onLocationSwitched = useEffectEvent(() => {
    console.log('[useTeamMemberCheck] Location switch completed, refreshing team member check...')
    isRequested.current = false
    setShouldShow(false)
    void check('locationSwitch')
  })
  useEffect(() => {
    const stops = [
      appEvents.on('TEAM_MEMBER_CHANGED', () => onTeamMemberChanged()),
      deviceEvents.on('location_switch_complete', ({ success }) => {
        if (success) onLocationSwitched()
      }),
    ]
    return () => stops.forEach((stop) => stop())
  }, [])

  return {
    hasTeamMembers: gateHasTeamMembers,
    isCheckingTeamMembers,
    shouldShowClockModal,
    setShouldShowClockModal: (show: boolean) => request(show, 'external'),
    refreshTeamMemberCheck: () => check('manual'),
  }
}
