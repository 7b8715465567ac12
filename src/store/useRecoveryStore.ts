import { create } from 'zustand'

interface Recovery {
  /** The register sells from verified cached data while the backend is out of reach. */
  degraded: boolean
  retrying: boolean
  message: string | null
}

interface RecoveryActions {
  enterDegradedMode: (message: string) => void
  setRetrying: (retrying: boolean) => void
  clearDegradedMode: () => void
}

const initialState: Recovery = { degraded: false, retrying: false, message: null }

export const useRecoveryStore = create<Recovery & RecoveryActions>()((set) => ({
  ...initialState,
  enterDegradedMode: (message) => set({ degraded: true, retrying: true, message }),
  setRetrying: (retrying) => set({ retrying }),
  clearDegradedMode: () => set(initialState),
}))
