import { useEffect, useEffectEvent, useState } from 'react'

import { useAuth } from '@/hooks/useAuth'
import { useIdleTimer } from '@/hooks/shell/useIdleTimer'
import { useStartupTransition } from '@/hooks/shell/useStartupTransition'
import { useTeamMemberCheck } from '@/hooks/shell/useTeamMemberCheck'
import { subscribeToClockChanges } from '@/services/app/feeds/clock'
import { leaveIfEndedElsewhere } from '@/services/domain/team-service/clock-in'
import { OWN_CLOCK_OUT_NOTE } from '@/services/domain/team-service/closed-elsewhere'
import { teamService } from '@/services/domain/team-service'
import { askBriefly } from '@/services/domain/team-service/patience'
import { ticketService } from '@/services/domain/ticket-service'
import { notifyPosActivity } from '@/services/platform/pos-activity'
import {
  usePosRuntimePolicy,
  usePosRuntimePolicyStore,
  useTerminalLocked,
} from '@/store/usePosRuntimePolicyStore'
import {
  useCurrentSession,
  useCurrentTeamMember,
  useIsClockGateLocked,
  useTeamSessionReadiness,
  useTeamStore,
} from '@/store/useTeamStore'

async function hasOpenOrders(memberId: string): Promise<boolean> {
  try {
    const find = (isOnline?: boolean) =>
      ticketService.getTicketsForTeamMember(memberId, 'active', null, isOnline)
    // Without an answer in time, the orders on this device: the next operator is already at the register.
    const orders = await askBriefly('Open orders', find).catch(() => find(false))
    return orders.length > 0
  } catch (error) {
    console.warn('[TabLayout] Failed to check open orders before clock-out:', error)
    return false
  }
}

/** When the PIN pad stands in front of the register, and how the operator leaves it. */
export function useClockPad() {
  const { loadingScreenActive, clockModalPending } = useStartupTransition()
  const { shouldShowClockModal, setShouldShowClockModal } = useTeamMemberCheck()
  const isReady = useTeamSessionReadiness() === 'ready'
  const isGateLocked = useIsClockGateLocked()
  const isTerminalLocked = useTerminalLocked()
  const [isOpen, setOpen] = useState(false)
  const [isClockingOut, setClockingOut] = useState(false)
  const [leavingSessionId, setLeavingSessionId] = useState<string | null>(null)
  const sessionId = useCurrentSession()?.id

  const isDue = !loadingScreenActive && !isOpen && (shouldShowClockModal || (isReady && isGateLocked))

  const isVisible = !loadingScreenActive && (isOpen || isDue || isTerminalLocked || clockModalPending)

  async function performClockOut(leavingId: string | null) {
    const { currentSession, currentTeamMember } = useTeamStore.getState()
    // A hand-over takes time: another operator may have taken the register since.
    if (currentSession?.id !== leavingId) return
    console.log('[TabLayout] Clocking out team member:', currentTeamMember?.preferred_name)
    setClockingOut(true)
    try {
      await teamService.clockOut(currentSession.id, OWN_CLOCK_OUT_NOTE)
      useTeamStore.getState().setActiveTeamContext(null, null)
      console.log('[TabLayout] Successfully clocked out team member')
    } catch (error) {
      console.error('[TabLayout] Error clocking out:', error)
    }
    setClockingOut(false)
    setOpen(true)
  }

  async function handleClockOutInitiation(leavingId: string, memberId: string) {
    setClockingOut(true)
    const isHandOverDue = await hasOpenOrders(memberId)
    setClockingOut(false)
    if (isHandOverDue) setLeavingSessionId(leavingId)
    else await performClockOut(leavingId)
  }

  return {
    isVisible,
    /** The register is hidden while the pad is open, and before it comes. */
    isRegisterHidden: isOpen || shouldShowClockModal || isGateLocked,
    isClockingOut,
    /** For the sheet that stands between an operator with open orders and the clock-out. Never over the pad. */
    handOver: {
      visible: leavingSessionId === sessionId && !isVisible,
      onSkip: () => void performClockOut(leavingSessionId),
      onComplete: () => void performClockOut(leavingSessionId),
      onClose: () => setLeavingSessionId(null),
    },
    /** Clocks the operator out; without one, asks for a PIN. */
    pressClock() {
      const { currentSession, currentTeamMember } = useTeamStore.getState()
      if (currentSession && currentTeamMember) {
        void handleClockOutInitiation(currentSession.id, currentTeamMember.id)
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

/** How many clock records wait to be sent. A change on another register is a reason to send them too. */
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
        .then(leaveIfEndedElsewhere)
        .catch((error) => console.warn('[TabLayout] Realtime clock sync refresh failed:', error))
      read()
    })
  }, [userId])

  return count
}
