import { settings } from '@/constants/settings'

import { readLook } from './closed-project'

/** Null means that nobody knows yet. */
export interface NetworkState {
  isConnected: boolean | null
  /** What has to be reachable is the backend, whatever Android thinks of the internet. */
  isInternetReachable: boolean | null
  /** Why a backend that can be reached refuses everything, in words for the user. */
  refusal?: string
}

type Look = ReturnType<typeof readLook>

/** As long as any request may take. A browser asks twice each time. */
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
 * Knows whether the backend is in reach. Every answer that the register gets proves it, so there is a look only when none
 * has come for a minute, or when somebody doubts it. Out of reach there is one every few seconds, whatever becomes of those
 * before it: over a dead line each hangs, and the first that is answered counts.
 */
export function createBackendWatch(onChange: (state: NetworkState) => void, look = lookAtBackend) {
  let state: NetworkState = { isConnected: null, isInternetReachable: null }
  /** Of the last answer, or change of the network. A look that began before it and fails is out of date. */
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
    /** Nothing has answered since then: is the backend still there? */
    doubt(since = Infinity) {
      if (state.isInternetReachable && newsAt <= since && looks === 0) void lookNow()
    },
    /** As the device tells it, also when it has gone from one network to another. */
    setConnected(isConnected: boolean | null) {
      newsAt = performance.now()
      if (isConnected !== state.isConnected)
        change({ isConnected, isInternetReachable: isConnected ? null : false })
      if (isConnected) void lookNow()
    },
  }
}
