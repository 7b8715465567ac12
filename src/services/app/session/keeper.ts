import type { AuthChangeEvent, Session } from '@supabase/supabase-js'
import type { QueryClient } from '@tanstack/react-query'

import { isAppRecoveryInFlight } from '@/services/app/recovery/run'
import { expiresSoon } from '@/services/app/recovery/session'
import { createOfflineSession } from '@/services/domain/auth/offline-session'
import { teamService } from '@/services/domain/team-service'
import { removePushToken, storePushToken } from '@/services/notifications/push-registration'
import { untilDatabaseOpens, updateCurrentUserId } from '@/services/platform/database/engine'
import { countUnsentSales } from '@/services/platform/database/unsent-records'
import { showAlert } from '@/services/platform/device/alert'
import { createTaskQueue } from '@/services/platform/device/task-queue'
import { getAuthDataFromSQLite, storeAuthDataInSQLite } from '@/services/platform/offline-auth'
import { isOnline } from '@/services/platform/online'
import { findStoredSession, forgetStoredSession } from '@/services/platform/stored-session'
import { supabase } from '@/services/platform/supabase'
import { syncService } from '@/services/sync/sync-run'
import { useAuthStore } from '@/store/useAuthStore'
import { useLocationStore } from '@/store/useLocationStore'
import { useTeamStore } from '@/store/useTeamStore'
import { withRecoveryTimeout } from '@/utils/recovery-timeout'
import { createSingleFlight } from '@/utils/single-flight'
import { pause } from '@/utils/time'

import { clearAllCachedDataOnSignOut, findPreviousOwner, takeOverRegister } from './sign-out'

const REFRESH_CHECK_MS = 60_000
const LAST_SYNC_MS = 15_000
/** Enough to close the clocks on the device, without waiting for requests that cannot succeed offline. */
const OFFLINE_CLOCK_OUT_MS = 3_000
const SIGN_OUT_MS = 20_000
const STORE_LOOKS = 5
const STORE_PAUSE_MS = 100

interface Options {
  queryClient: QueryClient
  /** Hears every change of the session. */
  show: (session: Session | null) => void
  report: (error: unknown) => void
}

export type SessionKeeper = ReturnType<typeof createSessionKeeper>

/** Unsent sales stay on this device. Whoever gives it away must know. */
async function tellOfUnsentSales(userId: string): Promise<void> {
  try {
    const count = await countUnsentSales(userId)
    if (count === 0) return
    showAlert(
      `Sales not sent yet: ${count}`,
      'They stay on this device, and are missing from the reports until you sign in here again.',
    )
  } catch (error) {
    console.error('[Auth] Unsent sales could not be counted:', error)
  }
}

/** Decides who is signed in on this register, from the backend client's events and what the device remembers. */
export function createSessionKeeper({ queryClient, show, report }: Options) {
  // One change at a time: a sign-in waits for the wipe of the sign-out before it.
  const inTurn = createTaskQueue()
  let current: Session | null = null
  const signingOut = createSingleFlight<void>()
  let isStopped = false

  function tellScreens(session: Session | null) {
    useAuthStore.getState().setUser(session?.user ?? null)
    show(session)
  }

  function publish(session: Session | null) {
    if (isStopped) return
    current = session
    updateCurrentUserId(session?.user.id)
    supabase.realtime
      .setAuth(session?.access_token ?? '')
      .catch((error) => console.warn('[Auth] Realtime did not take the new token:', error))
    tellScreens(session)
  }

  /** Signs the user in once the register is ready: their unsent data restored, and the previous account's removed. */
  async function accept(session: Session): Promise<void> {
    const isSameUser = session.user.id === current?.user.id
    if (!isSameUser) {
      // The previous account's screens close before its data is removed.
      if (current) tellScreens(null)
      if (!(await takeOverRegister(session.user.id, queryClient))) {
        await forgetStoredSession()
        publish(null)
        report(
          new Error(
            'The data of the account before could not be set aside. Free some storage and sign in again.',
          ),
        )
        return
      }
    }
    publish(session)
  }

  async function leave(): Promise<void> {
    const userId = current?.user.id
    tellScreens(null)
    await clearAllCachedDataOnSignOut(queryClient)
    publish(null)
    if (userId) await tellOfUnsentSales(userId)
  }

  // Start

  async function findCachedUser(): Promise<Session | null> {
    if (await isOnline()) return null
    const cached = await getAuthDataFromSQLite()
    if (!cached?.id) return null
    console.log('[Auth] Restored cached user for offline startup:', cached.id)
    return createOfflineSession(cached)
  }

  async function syncSessionFromStorage(): Promise<void> {
    const session = (await findStoredSession()) ?? (await findCachedUser())
    if (session) return accept(session)
    // The backend ended the session while the register was closed, or the client lost it.
    const owner = await findPreviousOwner()
    if (owner) await tellOfUnsentSales(owner)
  }

  // Events of the backend client

  /** For a sign-out that nobody asked for here. It counts only if the client has no session left. */
  async function followSignOut(): Promise<void> {
    const stored = await findStoredSession()
    if (!stored) return leave()
    console.log('[Auth] Still signed in after SIGNED_OUT')
    await accept(stored)
  }

  /** Looks several times: another tab's event may arrive before the session that it has stored. */
  async function isStored({ user }: Session): Promise<boolean> {
    for (let look = 0; look < STORE_LOOKS; look++) {
      if (look > 0) await pause(STORE_PAUSE_MS)
      if ((await findStoredSession())?.user.id === user.id) return true
    }
    return false
  }

  async function followSignIn(session: Session): Promise<void> {
    // A late event must not bring back a session that has ended.
    if (!(await isStored(session))) return
    await accept(session)
    if (current !== session) return
    storeAuthDataInSQLite(session.user, session).catch((error) =>
      console.error('[Auth] Failed to store auth data for offline startup:', error),
    )
  }

  function handleAuthEvent(event: AuthChangeEvent, session: Session | null): void {
    console.log(`Supabase auth event: ${event}`, { hasSession: Boolean(session) })
    // The client waits for its listeners: they must not wait for the client.
    const follow = (step: () => Promise<void>) =>
      void inTurn(step).catch((error) => console.error(`[Auth] Failed to follow ${event}:`, error))
    if (event === 'SIGNED_OUT') {
      if (!signingOut.find()) follow(followSignOut)
    } else if (session?.user) {
      // An event without a session is ignored: after an offline start the first one is empty, and means nothing.
      follow(() => followSignIn(session))
    }
  }

  async function checkAndRefreshSession(): Promise<void> {
    // A recovery renews the session itself.
    if (isAppRecoveryInFlight()) return
    try {
      const stored = await findStoredSession()
      if (!stored || !expiresSoon(stored)) return
      const { error } = await supabase.auth.refreshSession()
      if (error) console.error('[Auth] Session refresh failed:', error)
    } catch (error) {
      console.error('[Auth] Session refresh check error:', error)
    }
  }

  /** Restores the last session and follows it until it is stopped. */
  function start(): { restored: Promise<void>; stop: () => void } {
    isStopped = false
    void inTurn(untilDatabaseOpens)
    const { data } = supabase.auth.onAuthStateChange(handleAuthEvent)
    const timer = setInterval(() => void checkAndRefreshSession(), REFRESH_CHECK_MS)
    return {
      restored: inTurn(syncSessionFromStorage).catch((error) =>
        console.error('[Auth] Unexpected error while restoring session:', error),
      ),
      stop() {
        isStopped = true
        data.subscription.unsubscribe()
        clearInterval(timer)
      },
    }
  }

  // Signing out

  /** Closes the clocks and sends what the backend has not got yet. What does not get there in time is set aside. */
  async function finishWork(userId?: string): Promise<void> {
    const online = await isOnline()
    const finish = async () => {
      await teamService.autoClockOutActiveSessions().then(
        () => console.log('[Auth] Active team sessions clocked out'),
        (error) => console.error('[Auth] Failed to clock out active team sessions:', error),
      )
      if (userId && online) await syncService.syncDataForUser(userId)
    }
    const limit = online ? LAST_SYNC_MS : OFFLINE_CLOCK_OUT_MS
    await withRecoveryTimeout(finish(), limit, 'Sync before sign-out').catch((error) =>
      console.warn('[Auth] Not everything was sent before the sign-out:', error),
    )
  }

  /** After a failed sign-out, which had clocked the operator out. */
  async function clockInAgain(): Promise<void> {
    const { currentTeamMember: member, setActiveTeamContext } = useTeamStore.getState()
    if (!member) return
    const location = useLocationStore.getState().currentLocation
    try {
      const session = await teamService.clockIn(member.id, location?.name, undefined, location?.id)
      setActiveTeamContext(session, member)
    } catch (error) {
      console.error('[Auth] Failed to clock in again after a refused sign-out:', error)
      setActiveTeamContext(null, null)
    }
  }

  async function endBackendSession(): Promise<void> {
    const session = await findStoredSession()
    if (await isOnline()) {
      const ending = supabase.auth.signOut({ scope: 'local' })
      const { error } = await withRecoveryTimeout(ending, SIGN_OUT_MS, 'Sign-out')
      // Without a stored session the user is signed out all the same: the backend had ended it before.
      if (error && (await findStoredSession())) throw error
      return
    }
    // Or the next start would restore the session. The backend is told without waiting for its answer.
    await forgetStoredSession()
    if (!session) return
    supabase.auth.admin.signOut(session.access_token, 'local').then(({ error }) => {
      if (!error) return
      console.warn('[Auth] Supabase sign out failed offline; clearing local session only:', error.message)
    }, console.warn)
  }

  async function endSession(): Promise<void> {
    await finishWork(current?.user.id)
    await removePushToken()
    try {
      await endBackendSession()
    } catch (error) {
      if (current) void storePushToken(current.user.id)
      await clockInAgain()
      throw error
    }
    await inTurn(leave)
  }

  /** Fails, and leaves the user signed in, when the backend can be reached and refuses. */
  const signOut = (): Promise<void> => signingOut.run(endSession)

  /** Resolves when all events so far have been handled. */
  const settle = (): Promise<void> => inTurn(async () => undefined)

  return { start, signOut, settle }
}
