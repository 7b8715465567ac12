import { createStore } from 'zustand/vanilla'

import type { StartupTransitionPhase } from '@/hooks/shell/useStartupTransition'

/** A cover does not wait longer for the sale screen beneath it. */
const HANDOFF_LIMIT_MS = 10_000

/** Brings the covers of a load and the sale screen beneath them together. */
export function createStartupTransition() {
  const state = createStore(() => ({
    phase: 'idle' as StartupTransitionPhase,
    clockModalPending: false,
    /** On the screen now. */
    covers: 0,
  }))
  const { getState: get, setState: set } = state
  let isPosReady = false
  let limit: ReturnType<typeof setTimeout> | undefined
  let frame = 0
  let lastUserId: string | null = null

  function stopWaiting() {
    clearTimeout(limit)
    cancelAnimationFrame(frame)
  }

  /** The sale screen needs two frames to stand where the cover was. */
  function release() {
    if (get().phase === 'idle') return
    stopWaiting()
    set({ phase: 'ready', clockModalPending: false })
    frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => set({ phase: 'idle' }))
    })
  }

  const ended = () =>
    new Promise<void>((resolve) => {
      const stop = state.subscribe(({ phase }) => {
        if (phase !== 'idle') return
        stop()
        resolve()
      })
    })

  return {
    state,

    setLoadingScreenActive: (isActive: boolean) =>
      set(({ covers }) => ({ covers: Math.max(0, covers + (isActive ? 1 : -1)) })),

    beginPosHandoff(clockModalPending = false): Promise<void> {
      stopWaiting()
      set({ phase: 'mounting-pos', clockModalPending })
      const end = ended()
      limit = setTimeout(() => {
        console.warn('[StartupTransition] POS readiness timed out; releasing startup cover')
        release()
      }, HANDOFF_LIMIT_MS)
      if (isPosReady) settle()
      return end
    },

    markPosReady() {
      isPosReady = true
      if (get().phase === 'mounting-pos') settle()
    },

    releasePosHandoff: release,

    /** Another user's sale screen has to be drawn anew. A hand-off under way is that user's own, and goes on. */
    followUser(userId: string | null) {
      if (userId === lastUserId) return
      lastUserId = userId
      if (userId && get().phase !== 'idle') return
      stopWaiting()
      isPosReady = false
      set({ phase: 'idle', clockModalPending: false })
    },
  }

  /** With the clock-in prompt still to come, the cover stays until somebody releases it. */
  function settle() {
    if (get().clockModalPending) set({ phase: 'ready' })
    else release()
  }
}
