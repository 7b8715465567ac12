import { useEffect, useEffectEvent, useState } from 'react'

import { useAuth } from '@/hooks/useAuth'
import { useIdleTimer } from '@/hooks/shell/useIdleTimer'
import { useStartupTransition } from '@/hooks/shell/useStartupTransition'
import { useTeamMemberCheck } from '@/hooks/shell/useTeamMemberCheck'
import { subscribeToClockChanges } from '@/services/app/feeds/clock'
import { OWN_CLOCK_OUT_NOTE } from '@/services/domain/team-service/closed-elsewhere'
import { teamService } from '@/services/domain/team-service'
import { notifyPosActivity } from '@/services/platform/pos-activity'
import {
  usePosRuntimePolicy,
  usePosRuntimePolicyStore,
  useTerminalLocked,
} from '@/store/usePosRuntimePolicyStore'
import {
  useCurrentTeamMember,
  useIsClockGateLocked,
  useTeamSessionReadiness,
  useTeamStore,
} from '@/store/useTeamStore'

/** When the PIN pad stands in front of the register, and how the operator leaves it. */
export function useClockPad() {
  const { loadingScreenActive, clockModalPending } = useStartupTransition()
  const { shouldShowClockModal, setShouldShowClockModal } = useTeamMemberCheck()
  const isReady = useTeamSessionReadiness() === 'ready'
  const isGateLocked = useIsClockGateLocked()
  const isTerminalLocked = useTerminalLocked()
  const [isOpen, setOpen] = useState(false)
  const [isClockingOut, setClockingOut] = useState(false)

  const isDue = !loadingScreenActive && !isOpen && (shouldShowClockModal || (isReady && isGateLocked))

  async function clockOut(sessionId: string, name?: string | null) {
    console.log('[TabLayout] Clocking out team member:', name)
    setClockingOut(true)
    try {
      await teamService.clockOut(sessionId, OWN_CLOCK_OUT_NOTE)
      useTeamStore.getState().setActiveTeamContext(null, null)
      console.log('[TabLayout] Successfully clocked out team member')
    } catch (error) {
      console.error('[TabLayout] Error clocking out:', error)
    }
    setClockingOut(false)
    setOpen(true)
  }

  return {
    isOpen,
    isVisible: !loadingScreenActive && (isOpen || isDue || isTerminalLocked || clockModalPending),
    /** Nothing of the register is to be seen around the pad, nor before it comes. */
    isRegisterHidden: isOpen || shouldShowClockModal || isGateLocked,
    isClockingOut,
    /** Clocks the operator out; without one, asks for a PIN. */
    pressClock() {
      const { currentSession, currentTeamMember } = useTeamStore.getState()
      if (currentSession && currentTeamMember) {
        void clockOut(currentSession.id, currentTeamMember.preferred_name)
      } else {
        console.log('[TabLayout] Manual clock-in button pressed')
        setOpen(true)
      }
    },
    onShow() {
      if (isDue) {
        console.log(
          '[TabLayout] Showing clock modal automatically - team members exist and no active session',
        )
      }
      setOpen(true)
      setShouldShowClockModal(false)
    },
    onClose() {
      console.log('[TabLayout] Clock modal closing, resetting all states')
      setOpen(false)
      setShouldShowClockModal(false)
    },
    onTeamMemberChanged() {
      usePosRuntimePolicyStore.getState().unlockTerminal()
      notifyPosActivity()
    },
  }
}

/** Asks for the operator's PIN again after a time without a touch, where the location's policy says so. */
export function useIdleLock(): void {
  const { enabled, idleLockSeconds } = usePosRuntimePolicy()
  const hasOperator = useCurrentTeamMember() !== null
  const isLocked = useTerminalLocked()
  useIdleTimer({
    timeout: idleLockSeconds * 1000,
    enabled: enabled && hasOperator && !isLocked,
    onIdle() {
      console.log('[TabLayout] Inactivity timeout reached – locking POS')
      useTeamStore.getState().setTeamPinValidated(false)
      usePosRuntimePolicyStore.getState().lockTerminal('idle')
    },
  })
}

const POLL_MS = 5000

/** Clock records that the backend does not have yet. A change on another register sends them too. */
export function usePendingClockCount(): number {
  const userId = useAuth().session?.user.id
  const member = useCurrentTeamMember()
  const [count, setCount] = useState(0)

  const read = useEffectEvent(() => {
    teamService.getPendingClockSyncCount().then(setCount, () => setCount(0))
  })

  useEffect(() => {
    read()
    const timer = setInterval(() => read(), POLL_MS)
    return () => clearInterval(timer)
  }, [member])

  useEffect(() => {
    if (!userId) return
    return subscribeToClockChanges(userId, () => {
      teamService
        .syncOfflineClockSessions()
        .catch((error) => console.warn('[TabLayout] Realtime clock sync refresh failed:', error))
      read()
    })
  }, [userId])

  return count
}
