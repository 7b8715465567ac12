import { create } from 'zustand'

import { DEFAULT_LOCATION_POS_POLICY } from '@/services/domain/pos-policy/evaluate'
import { appEvents } from '@/services/platform/events'
import type { LocationPosPolicy, PosRuntimeDecision, PosServerVerification } from '@/types/pos-policy'

interface PosRuntimePolicy {
  policy: LocationPosPolicy
  verification: PosServerVerification | null
  decision: PosRuntimeDecision
  terminalLocked: boolean
  lockReason: string | null
  /** A policy was set since the start or the last sign-out. */
  hydrated: boolean
}

interface PosRuntimePolicyActions {
  setPolicyContext: (policy: LocationPosPolicy, verification: PosServerVerification | null) => void
  setDecision: (decision: PosRuntimeDecision) => void
  lockTerminal: (reason: string) => void
  unlockTerminal: () => void
  clearPolicyContext: () => void
}

const initialState: PosRuntimePolicy = {
  policy: DEFAULT_LOCATION_POS_POLICY,
  verification: null,
  decision: {
    mode: 'offline-blocked',
    resumeAction: 'full-recovery',
    verificationAgeMs: null,
    reason: 'missing-verification',
  },
  terminalLocked: false,
  lockReason: null,
  hydrated: false,
}

/** What this register may do right now. Until the first decision it refuses every sale. */
export const usePosRuntimePolicyStore = create<PosRuntimePolicy & PosRuntimePolicyActions>()((set) => ({
  ...initialState,

  setPolicyContext: (policy, verification) => set({ policy, verification, hydrated: true }),

  setDecision: (decision) => set({ decision }),

  lockTerminal: (reason) => {
    set({ terminalLocked: true, lockReason: reason })
    appEvents.emit('pos_terminal_locked', { reason, timestamp: Date.now() })
  },

  unlockTerminal: () => {
    set({ terminalLocked: false, lockReason: null })
    appEvents.emit('pos_terminal_unlocked', { timestamp: Date.now() })
  },

  clearPolicyContext: () => set(initialState),
}))

export const usePosRuntimeDecision = () => usePosRuntimePolicyStore((state) => state.decision)
export const usePosRuntimePolicy = () => usePosRuntimePolicyStore((state) => state.policy)
export const useTerminalLocked = () => usePosRuntimePolicyStore((state) => state.terminalLocked)
