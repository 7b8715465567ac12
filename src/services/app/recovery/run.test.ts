/*
 * Runs the recovery for a newly signed-in owner in each test, and checks the mode it ends in, the
 * stored session and the events it sends. The clock decides most cases: fake timers move past the
 * network and session limits in no real time, and a changed expiry or a later date makes the
 * session due for renewal. Replacing fetch or the network state gives the failures that a working
 * backend would not. The sync runs on after a result, so tests that reach it listen for its event
 * before they start the run.
 */
import { goOffline, goOnline, signInNewOwner } from '@test/owner-session'

import type { Session } from '@supabase/supabase-js'

import { until } from '@test/until'

import { createOfflineSession } from '@/services/domain/auth/offline-session'
import * as networkState from '@/services/platform/device/network-state'
import { appEvents } from '@/services/platform/events'
import { findStoredSession, forgetStoredSession } from '@/services/platform/stored-session'
import { supabase } from '@/services/platform/supabase'
import { pause } from '@/utils/time'

import { isAppRecoveryInFlight, runAppReconnectRecovery, runAppResumeRecovery } from './run'

let userId: string
let session: Session

/**
 * Due in 299 seconds, one less than the 300 second margin in needsRenewal, so the recovery takes
 * the renewal path.
 */
const expiring = () => ({ ...session, expires_at: Math.floor(Date.now() / 1000) + 299 })
const syncEnded = () =>
  new Promise((resolve) => appEvents.on('app_recovery_background_sync_complete', resolve))

/** Gives what the work came to while this much time passed. */
async function after<Result>(ms: number, work: Promise<Result>): Promise<Result | 'still waiting'> {
  await jest.advanceTimersByTimeAsync(ms)
  // The work stands first in the race, so it wins if it has settled by now; if not, the resolved
  // text does.
  return Promise.race([work, Promise.resolve('still waiting' as const)])
}

// The client's own renewal timer could otherwise replace the session in the middle of a test.
beforeAll(() => supabase.auth.stopAutoRefresh())
beforeEach(async () => {
  for (const level of ['log', 'warn', 'error'] as const) jest.spyOn(console, level).mockImplementation()
  userId = await signInNewOwner()
  session = (await findStoredSession())!
})
afterEach(async () => {
  // Real timers come first, so that going online cannot hang on a clock which nobody advances.
  jest.useRealTimers()
  await goOnline()
})

test('a session that is about to expire is renewed, and what waits is sent', async () => {
  const sent = new Promise((resolve) => appEvents.on('pos_pending_sync_complete', resolve))
  const ended = syncEnded()
  const result = await runAppResumeRecovery({
    userId,
    session: expiring(),
    backgroundedAt: Date.now() + 5000,
  })
  // The app seems to have left the foreground 5 seconds from now, as after a clock change: the
  // negative difference is raised to 0.
  expect(result).toMatchObject({ mode: 'unified-initialization', success: true, backgroundDurationMs: 0 })
  expect((await findStoredSession())?.refresh_token).not.toBe(session.refresh_token)
  expect(await sent).toMatchObject({ userId, success: true })
  expect(await ended).toMatchObject({ recoveryId: result.recoveryId })
})

test('only a refusal of the auth service ends the session', async () => {
  // The service ends the session while the copy held here stays as it was. Its near expiry then
  // forces a renewal, which the service refuses.
  await supabase.auth.admin.signOut(session.access_token, 'global')
  const result = await runAppResumeRecovery({ userId, session: expiring() })
  expect(result).toMatchObject({ mode: 'auth-recovery', success: false, error: expect.any(String) })
})

const answering = (status: number) => async () => Response.json({ message: 'Not now' }, { status })
/**
 * Settles only when the client aborts the request; without a signal it stays pending for good.
 */
const never: typeof fetch = (_url, init) =>
  new Promise((_, reject) => init?.signal?.addEventListener('abort', () => reject(new Error('Aborted'))))

test.each([
  { why: 'no answer', answer: never },
  { why: 'no connection', answer: () => Promise.reject(new TypeError('Network request failed')) },
  { why: 'a server error', answer: answering(500) },
  { why: 'too many requests', answer: answering(429) },
])('hours later, $why to the renewal leaves the register working from its cache', async ({ answer }) => {
  // The session itself is unchanged. Only the clock moves, and the expiry check compares with
  // that.
  jest.useFakeTimers({ now: Date.now() + 5 * 3_600_000 })
  jest.spyOn(globalThis, 'fetch').mockImplementation(answer)
  const working = { mode: 'offline-cache', success: true }
  const error = 'Session recovery timed out after 10 seconds'
  // All four answers must end in the timeout, so the register waits 10 seconds at most, however
  // the request fails.
  expect(await after(10_000, runAppResumeRecovery({ userId, session }))).toMatchObject({ ...working, error })

  // The client has given up by now, and answers with its failure at once.
  await jest.advanceTimersByTimeAsync(35_000)
  expect(await after(100, runAppResumeRecovery({ userId, session }))).toMatchObject(working)
  // The old refresh token must still be stored, or a later renewal would have nothing to work
  // with.
  expect(await findStoredSession()).toMatchObject({ refresh_token: session.refresh_token })
})

test('a renewal that answers late is not waited for, and counts all the same', async () => {
  jest.useFakeTimers()
  const renewed = { ...session, refresh_token: 'late' }
  // The answer comes 2 seconds after the 10 second limit: 10,000 ms pass below, then another
  // 2,000. The timeout ends only the waiting, so the client still stores the renewed session.
  jest.spyOn(globalThis, 'fetch').mockImplementation(() => pause(12_000).then(() => Response.json(renewed)))
  const recovery = runAppResumeRecovery({ userId, session: expiring() })
  expect(await after(10_000, recovery)).toMatchObject({ mode: 'offline-cache', success: true })
  await jest.advanceTimersByTimeAsync(2_000)
  jest.useRealTimers()
  await until(async () => (await findStoredSession())?.refresh_token === 'late')
})

test('the session of an offline start does not expire', async () => {
  await forgetStoredSession()
  const ended = syncEnded()
  const cached = { id: userId } as Parameters<typeof createOfflineSession>[0]
  // With nothing stored, fetchSession throws "No active session after resume". As no renewal was
  // due, checkSession then goes on with the session it was given.
  const result = await runAppResumeRecovery({ userId, session: createOfflineSession(cached, new Date(0)) })
  expect(result).toMatchObject({ mode: 'unified-initialization', success: true })
  // Keeps the background sync from running on into the next test.
  await ended
})

test('a device that does not tell its network counts as offline after five seconds', async () => {
  jest.useFakeTimers()
  jest.spyOn(networkState, 'getNetworkState').mockReturnValue(new Promise(() => undefined))
  const recovery = runAppResumeRecovery({ userId, session })
  expect(await after(4_999, recovery)).toBe('still waiting')
  expect(await after(1, recovery)).toMatchObject({ mode: 'offline-cache', success: true, online: false })
  // Only the network phase is timed, because the offline path returns before the session is
  // checked.
  expect((await recovery).phaseTimings).toEqual({ network: 5000 })
})

test('resumes share one run, and a reconnect waits for it', async () => {
  // Offline, a run ends right after the network check and leaves no background sync behind.
  goOffline()
  const told: string[] = []
  for (const reason of ['resume', 'reconnect'] as const) {
    for (const step of ['started', 'prepared'] as const) {
      appEvents.on(`app_${reason}_recovery_${step}`, () => told.push(`${reason} ${step}`))
    }
  }
  // The third call has the same key as the first and joins it, although the reconnect was asked
  // for in between. That is why four events are expected below, and not six.
  const runs = [runAppResumeRecovery, runAppReconnectRecovery, runAppResumeRecovery].map((run) =>
    run({ userId, session }),
  )
  expect(isAppRecoveryInFlight()).toBe(true)
  await Promise.all(runs)
  expect(told).toEqual(['resume started', 'resume prepared', 'reconnect started', 'reconnect prepared'])
  expect(isAppRecoveryInFlight()).toBe(false)
})
