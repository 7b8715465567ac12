import { createContext, use } from 'react'

/** "mounting-pos": the sale screen draws itself beneath the cover. "ready": the cover is about to go. */
export type StartupTransitionPhase = 'idle' | 'mounting-pos' | 'ready'

export interface StartupTransition {
  phase: StartupTransitionPhase
  /** The hand-off waits for the clock-in prompt, which is to come up beneath the cover. */
  clockModalPending: boolean
  /** At least one loading cover is on the screen. */
  loadingScreenActive: boolean
  /** Each cover says true when it comes and false when it goes. */
  setLoadingScreenActive: (isActive: boolean) => void
  /** Ends with the hand-off. */
  beginPosHandoff: (clockModalPending?: boolean) => Promise<void>
  /** The sale screen has drawn itself. */
  markPosReady: () => void
  releasePosHandoff: () => void
}

export const StartupTransitionContext = createContext<StartupTransition | null>(null)

export function useStartupTransition(): StartupTransition {
  const context = use(StartupTransitionContext)
  if (!context) throw new Error('useStartupTransition must be used within StartupTransitionProvider')
  return context
}
