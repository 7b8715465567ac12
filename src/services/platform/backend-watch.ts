import { settings } from '@/constants/settings'

import { readLook } from './closed-project'

/** Null: not found out yet. */
export interface NetworkState {
  isConnected: boolean | null
  /** Whether the backend can be reached, whatever Android says about the internet. */
  isInternetReachable: boolean | null
  /** Why the backend answers but refuses everything, in words for the user. */
  refusal?: string
}

type Look = ReturnType<typeof readLook>

/** As long as any request may take. A browser asks twice each time: once for permission. */
const PATIENCE_MS = 20_000
const AFTER_ANSWER_MS = 60_000
const OUT_OF_REACH_MS = 2000

async function lookAtBackend(): Promise<Look> {
  const abort = new AbortController()
  const timer = setTimeout(() => abort.abort(), PATIENCE_MS)
  try {
    const { supabaseUrl, supabaseAnonKey: apikey } = settings
    const request = { headers: { apikey }, cache: 'no-cache', signal: abort.signal } as const
    return readLook(await fetch(`${supabaseUrl}/auth/v1/settings`, request))
  } finally {
    clearTimeout(timer)
  }
}

/**
 * Tells whether the backend can be reached. Every answer to the register proves that it can. So this looks only when
 * none has come for a minute, or when `doubt` is called. While the backend is out of reach it looks every two seconds,
 * without waiting for the earlier looks, which hang on a dead line. The first one answered counts.
 */
export function createBackendWatch(onChange: (state: NetworkState) => void, look = lookAtBackend) {
  let state: NetworkState = { isConnected: null, isInternetReachable: null }
  /** When the last answer came or the network changed. A look that began earlier and fails says nothing about now. */
  let newsAt = -Infinity
  let looks = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  function change(next: NetworkState) {
    const { isConnected, isInternetReachable, refusal } = state
    state = next
    if (
      next.isConnected === isConnected &&
      next.isInternetReachable === isInternetReachable &&
      next.refusal === refusal
    )
      return
    planLook()
    onChange(next)
  }

  function planLook() {
    clearTimeout(timer)
    const wait = state.isInternetReachable ? AFTER_ANSWER_MS : OUT_OF_REACH_MS
    if (state.isConnected) timer = setTimeout(lookNow, wait)
  }

  async function lookNow() {
    planLook()
    const startedAt = performance.now()
    looks++
    const { isReachable, refusal } = await look().catch((): Look => ({ isReachable: false }))
    looks--
    if (isReachable) noteAnswer()
    else if (newsAt <= startedAt) change({ isConnected: true, isInternetReachable: false, refusal })
  }

  function noteAnswer() {
    newsAt = performance.now()
    if (!state.isConnected) return
    change({ isConnected: true, isInternetReachable: true })
    planLook()
  }

  return {
    read: () => state,
    noteAnswer,
    /** Looks whether the backend is still there, unless it has answered after `since`. */
    doubt(since = Infinity) {
      if (state.isInternetReachable && newsAt <= since && looks === 0) void lookNow()
    },
    /** Call it also when the device changes from one network to another. */
    setConnected(isConnected: boolean | null) {
      newsAt = performance.now()
      if (isConnected !== state.isConnected)
        change({ isConnected, isInternetReachable: isConnected ? null : false })
      if (isConnected) void lookNow()
    },
  }
}
