/*
 * Takes a register that is back through a network check, a session check and the start of a sync,
 * and reports how it can go on. Offline it ends after the first step with the cached data; a
 * session that cannot be had ends in the cache too, unless the auth service refused it. The result
 * does not wait for the sync. A start event and one closing event frame each run, tied together by
 * the recovery id. The exported resume and reconnect calls go through one slot, so their runs
 * never overlap.
 */
import type { Session } from '@supabase/supabase-js'

import { appEvents } from '@/services/platform/events'
import { mayDeviceBeOnline } from '@/services/platform/online'
import type { AppRecoveryResult, RecoveryFields, RecoveryOutcome } from '@/types/recovery'
import { messageOf } from '@/utils/errors'
import { isRecoveryTimeoutError, withRecoveryTimeout } from '@/utils/recovery-timeout'

import { postponeSync, syncPendingData } from './pending-sync'
import { fetchSession, isSessionRefused, needsRenewal } from './session'
import { createSlot } from './slot'

/**
 * The first two limits add up to the longest wait for a result, about 15 seconds. The third bounds
 * only the background sync.
 */
const NETWORK_LIMIT_MS = 5_000
const SESSION_LIMIT_MS = 10_000
const SYNC_LIMIT_MS = 15_000

export interface RecoveryRequest {
  userId: string
  session: Session
  /** When the app left the foreground, in epoch ms. */
  backgroundedAt?: number | null
  reason?: 'resume' | 'reconnect'
}

/** Never negative, even if the clock was turned back. */
export const timeAwaySince = (backgroundedAt?: number | null): number =>
  backgroundedAt == null ? 0 : Math.max(0, Date.now() - backgroundedAt)

/**
 * Any failure counts as offline, not only the timeout, so this never rejects.
 */
const checkNetwork = (): Promise<boolean> =>
  withRecoveryTimeout(mayDeviceBeOnline(), NETWORK_LIMIT_MS, 'Network check').catch((error) => {
    console.warn('[RecoveryOrchestrator] Network check timed out; using offline cache path:', error)
    return false
  })

type SessionCheck = { session: Session } | { error: string; isRefused: boolean }

async function checkSession(current: Session): Promise<SessionCheck> {
  const renew = needsRenewal(current)
  try {
    return { session: await withRecoveryTimeout(fetchSession(renew), SESSION_LIMIT_MS, 'Session recovery') }
  } catch (error) {
    // A due renewal that fails leaves no session to rely on. A timeout counts as a failure even
    // when none was due, but not as a refusal, so it leads to the cache and not to a sign-out.
    if (renew || isRecoveryTimeoutError(error)) {
      return { error: messageOf(error, 'Session recovery failed'), isRefused: isSessionRefused(error) }
    }
    console.warn('[RecoveryOrchestrator] Session check failed; using still-valid local session:', error)
    return { session: current }
  }
}

/**
 * The closing event is sent after a failure or timeout as well: it tells that the waiting is over,
 * not that everything was sent.
 */
async function syncInBackground(userId: string, fields: RecoveryFields): Promise<void> {
  const startedAt = Date.now()
  await withRecoveryTimeout(syncPendingData(userId), SYNC_LIMIT_MS, 'Pending data sync').catch((error) =>
    console.warn('[RecoveryOrchestrator] Pending sync will retry in background:', error),
  )
  const timestamp = Date.now()
  appEvents.emit('app_recovery_background_sync_complete', {
    ...fields,
    durationMs: timestamp - startedAt,
    timestamp,
  })
}

/**
 * Keeps the ids of two runs apart that start in the same millisecond.
 */
let recoveries = 0

/** Finds out within seconds how the register can go on, and starts sending what waits. Never rejects. */
export async function runRecoveryOrchestrator({
  userId,
  session,
  backgroundedAt,
  reason = 'resume',
}: RecoveryRequest): Promise<AppRecoveryResult> {
  const startedAt = Date.now()
  const elapsed = () => Date.now() - startedAt
  const fields: RecoveryFields = {
    recoveryId: `${startedAt}-${++recoveries}`,
    userId,
    backgroundDurationMs: timeAwaySince(backgroundedAt),
    online: await checkNetwork(),
    scope: 'full',
  }
  const network = elapsed()
  appEvents.emit(`app_${reason}_recovery_started`, {
    ...fields,
    mode: 'unified-initialization',
    timestamp: Date.now(),
  })

  // Only "failed" gives success false. A degraded run still counts as a success, since the
  // register can work from its cache.
  function end(as: 'prepared' | 'degraded' | 'failed', outcome: RecoveryOutcome): AppRecoveryResult {
    const told = { ...fields, ...outcome }
    appEvents.emit(`app_${reason}_recovery_${as}`, { ...told, durationMs: elapsed(), timestamp: Date.now() })
    return { ...told, success: as !== 'failed', requiresBlockingReload: true }
  }

  if (!fields.online) return end('prepared', { mode: 'offline-cache', phaseTimings: { network } })

  const checked = await checkSession(session)
  const phaseTimings = { network, auth: elapsed() - network }
  if ('error' in checked) {
    const { error, isRefused } = checked
    postponeSync()
    // The caller tells the two apart by the mode: a resume signs the user out on "auth-recovery"
    // only.
    return isRefused
      ? end('failed', { mode: 'auth-recovery', phaseTimings, error })
      : end('degraded', { mode: 'offline-cache', phaseTimings, error })
  }

  void syncInBackground(checked.session.user?.id ?? userId, fields)
  // The network and auth times are spans, while preparation counts from the start: 40 ms and 200
  // ms give about 240 here.
  return end('prepared', {
    mode: 'unified-initialization',
    phaseTimings: { ...phaseTimings, preparation: elapsed() },
  })
}

const slot = createSlot<AppRecoveryResult>()

/**
 * The reason is part of the key, so a reconnect waits for a resume instead of sharing it. A call
 * that shares a run gets the result of the first request, and its own session and time are not
 * used.
 */
export const runAppResumeRecovery = (request: RecoveryRequest): Promise<AppRecoveryResult> =>
  slot.run(`${request.userId}:${request.reason ?? 'resume'}`, () => runRecoveryOrchestrator(request))

export const runAppReconnectRecovery = (request: RecoveryRequest): Promise<AppRecoveryResult> =>
  runAppResumeRecovery({ ...request, backgroundedAt: null, reason: 'reconnect' })

/**
 * The session keeper asks this before its own renewal, so that it does not renew alongside a
 * recovery.
 */
export const isAppRecoveryInFlight = slot.isTaken
