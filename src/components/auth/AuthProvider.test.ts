/*
 * Runs AuthProvider with its stores and local database against a test backend, and checks who is
 * signed in and where unsent sales end up after sign-ins, restarts, lost networks, refusals and
 * links. A test opens the app with start, acts through useAuth or the Supabase client, and
 * restarts by calling closeApp and then start again, which leaves the stored data in place. The
 * accounts ali and bea are shared and their sent sales stay on the backend, so the order of the
 * tests matters. After each test the app is closed and the stored session forgotten.
 */
import '@test/register-settings'

import type { AuthChangeEvent, Session } from '@supabase/supabase-js'
import { QueryClientProvider } from '@tanstack/react-query'
import { act, renderHook, waitFor } from '@testing-library/react-native'
import { createElement, type ReactNode } from 'react'

import { type Account, anonymous, backend, signUpOwner } from '@test/backend'
import { aPayment } from '@test/sales'
import { aMember } from '@test/team'
import { redirectSystemPath } from '@/app/+native-intent'
import { useAuth } from '@/hooks/useAuth'
import * as redirects from '@/services/domain/auth/redirects'
import { teamService } from '@/services/domain/team-service'
import { teamSyncService } from '@/services/domain/team-service/offline/team-sync-service'
import {
  executeSelectQuery,
  getCachedUserId,
  safeExecuteQuery,
  updateCurrentUserId,
} from '@/services/platform/database/engine'
import { insertPayment } from '@/services/platform/database/offline-payments'
import { writeTransaction } from '@/services/platform/database/transaction'
import { alertQueue } from '@/services/platform/device/alert-queue'
import { openDeepLink } from '@/services/platform/device/deep-links.node'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { kvStorage } from '@/services/platform/kv-storage'
import { LargeSecureStore } from '@/services/platform/large-secure-store'
import { getAuthDataFromSQLite, OFFLINE_ACCESS_TOKEN } from '@/services/platform/offline-auth'
import { queryClient } from '@/services/platform/query-client'
import { findStoredSession, forgetStoredSession } from '@/services/platform/stored-session'
import { supabase } from '@/services/platform/supabase'
import { syncService } from '@/services/sync/sync-run'
import { useAuthStore } from '@/store/useAuthStore'
import { useTeamStore } from '@/store/useTeamStore'

import { AuthProvider } from './AuthProvider'

/**
 * The app's own query client is used, so that a test can put data in its cache and see whether a
 * change of user clears it.
 */
const wrapper = ({ children }: { children: ReactNode }) =>
  createElement(QueryClientProvider, { client: queryClient }, createElement(AuthProvider, null, children))

/** Starts the app as a new process would, and gives what its screens see. */
async function start() {
  // The cached user id lives in a module and would outlast the unmounted app; a new process starts
  // without one.
  updateCurrentUserId(null)
  const { result, unmount } = renderHook(useAuth, { wrapper })
  closeApp = unmount
  await waitFor(() => expect(result.current.initialized).toBe(true))
  return result
}
/**
 * Replaced by each start. Until then it does nothing, so that afterEach can call it even if a test
 * fails early.
 */
let closeApp = () => undefined as void

/**
 * Writes the payment to the local database only, under the user in the auth store at that moment.
 * It reaches the backend with a later sync.
 */
const sell = (reference: string) =>
  writeTransaction((tx) =>
    insertPayment(tx, aPayment({ reference, user_id: useAuthStore.getState().user?.id })),
  )
const readSales = async () =>
  (await executeSelectQuery<{ reference: string }>('SELECT reference FROM payments ORDER BY id')).map(
    ({ reference }) => reference,
  )
/**
 * Asks the backend through the account's own client, so the answer does not depend on who is
 * signed in to the app.
 */
const readSentSales = async ({ client }: Account) =>
  (await client.from('payments').select('reference')).data?.map(({ reference }) => reference)

/**
 * Tells the test backend to answer a user's requests to one path with an error status.
 */
const fail = (fault: object) =>
  fetch(`${backend.url}/test/faults`, { method: 'POST', body: JSON.stringify(fault) })

/**
 * Both signals are needed: the reported state is what the app is told, and the rejected fetch is
 * what a request meets if it is sent all the same.
 */
function goOffline() {
  reportNetworkState({ isConnected: false, isInternetReachable: false })
  return jest.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('Network request failed'))
}
function goOnline() {
  // The optional call lets this run when fetch is not mocked, as afterEach does after every test.
  jest.mocked(fetch).mockRestore?.()
  reportNetworkState({ isConnected: true, isInternetReachable: true })
}

/** As if the register had been closed for the night. */
async function expireSession() {
  const session = (await findStoredSession()) as Session
  // The expiry counts in seconds, so this one passed a minute ago. The refresh token stays as it
  // was, and the session can still be renewed with it.
  const expired = { ...session, expires_at: Math.floor(Date.now() / 1000) - 60 }
  await LargeSecureStore.setItem(supabase.auth['storageKey'], JSON.stringify(expired))
}

/** Opens a link in an earlier run of the app, whose stored data is still on the device. */
async function useInEarlierRun(link: string) {
  // The fresh copy of the redirects module gets the same client and key-value store as the running
  // app. Only what the module keeps in memory is separate, as it would be after a restart.
  jest.doMock('@/services/platform/supabase', () => ({ supabase }))
  jest.doMock('@/services/platform/kv-storage', () => ({ kvStorage }))
  let before = redirects
  // The callback runs synchronously, so the variable holds the fresh copy by the next line. Its
  // first value only gives it a type.
  jest.isolateModules(() => void (before = jest.requireActual('@/services/domain/auth/redirects')))
  expect((await before.createSessionFromDeepLink(link)).error).toBeNull()
}

/** An event that another tab or a late answer causes. */
const announce = (event: AuthChangeEvent, session: Session | null) =>
  act(() => supabase.auth['_notifyAllSubscribers'](event, session))

let ali: Account
let bea: Account
beforeAll(async () => {
  // Never restored: the profile sync that a sign-in starts may still log after the last test.
  console.log = console.warn = console.error = () => undefined
  ;[ali, bea] = await Promise.all([signUpOwner(), signUpOwner()])
})
// The network returns first, so that a mocked fetch does not leak into the next test. The session
// goes last, after the app that used it has closed.
afterEach(async () => {
  goOnline()
  await act(async () => closeApp())
  await forgetStoredSession()
})

test('signs in, stays signed in over a restart, and signs out for good', async () => {
  const first = await start()
  expect(first.current).toMatchObject({ user: null, isAuthenticated: false, isLoading: false })

  // The call starts outside act, which then waits for the rejection and for the state changes that
  // come with it.
  const wrong = first.current.signIn(ali.email, 'wrong')
  await act(() => expect(wrong).rejects.toThrow('Invalid login credentials'))
  // The version counts attempts, failed ones too: 1 after the wrong password, 2 after the right
  // one. A session restored at a start leaves it at 0.
  expect(first.current).toMatchObject({ error: 'Invalid login credentials', signInVersion: 1, user: null })

  await act(() => first.current.signIn(ali.email, ali.password))
  expect(first.current).toMatchObject({ user: { id: ali.userId }, signInVersion: 2, isLoading: false })
  expect(useAuthStore.getState().user?.id).toBe(ali.userId)
  expect(getCachedUserId()).toBe(ali.userId)
  // This local copy is what lets the user in without a network. It may be written after signIn has
  // resolved, hence the wait.
  await waitFor(async () => expect((await getAuthDataFromSQLite())?.id).toBe(ali.userId))

  closeApp()
  const second = await start()
  expect(second.current).toMatchObject({ user: { id: ali.userId }, signInVersion: 0 })
  await sell('ali-sold')
  const { data: team_member_id } = await ali.client.rpc('ensure_owner_team_member', {
    owner_user_id: ali.userId,
  })
  await teamService.clockIn(team_member_id)
  // Kept to prove at the end that the sign-out also reached the backend, where this token must no
  // longer renew anything.
  const { refresh_token } = second.current.session!
  await act(async () => expect(await second.current.signOut()).toBe(true))
  expect(second.current).toMatchObject({ user: null, isLoading: false, initialized: true })
  expect(getCachedUserId()).toBeNull()
  expect(await getAuthDataFromSQLite()).toBeNull()
  // Signing out sends the waiting sale and ends the open clock session first, as both need the
  // session that is about to end.
  expect(await readSentSales(ali)).toEqual(['ali-sold'])
  expect((await ali.client.from('clock_sessions').select('is_active')).data).toEqual([{ is_active: false }])
  expect((await anonymous().auth.refreshSession({ refresh_token })).error).not.toBeNull()

  // A restart shows that no stored session or local copy brings the user back.
  closeApp()
  expect((await start()).current.user).toBeNull()
})

test('what the backend did not take before a sign-out is back with its owner, and only there', async () => {
  const app = await start()
  await act(() => app.current.signIn(ali.email, ali.password))
  await sell('ali-unsent')
  // The upload of the sale fails with 503 up to nine times, so the sign-out goes through with the
  // sale still unsent.
  await fail({ user: ali.userId, path: '/rest/v1/rpc/sync_offline_payment', status: 503, times: 9 })
  await act(app.current.signOut)
  // Clears what is left of the fault, or it would also hit the upload at the end of this test.
  await fetch(`${backend.url}/test/faults?user=${ali.userId}`, { method: 'DELETE' })

  await act(() => app.current.signIn(bea.email, bea.password))
  expect(await readSales()).toEqual([])
  await act(app.current.signOut)

  // Reads the sales at the moment the store first has a user. They must be back by then, as
  // screens may read as soon as they see the user; a check after signIn would miss a late return.
  const salesAtSignIn = new Promise((resolve) => {
    const stop = useAuthStore.subscribe(({ user }) => {
      if (user) resolve(readSales().finally(stop))
    })
  })
  await act(() => app.current.signIn(ali.email, ali.password))
  expect(await salesAtSignIn).toEqual(['ali-unsent'])
  // This second sign-out meets no fault, so the sale that was set aside now reaches the backend.
  await act(app.current.signOut)
  expect(await readSentSales(ali)).toContain('ali-unsent')
})

describe('a second owner signs in without a sign-out between', () => {
  const seen: (string | undefined)[] = []
  // Goes to the Supabase client directly, past the app's signIn, so the provider learns of the new
  // user only from the auth event.
  const replaceSession = ({ email, password }: Account) =>
    act(() => supabase.auth.signInWithPassword({ email, password }))

  test('and sees nothing of the first, whose sales wait for him', async () => {
    const app = await start()
    await act(() => app.current.signIn(ali.email, ali.password))
    await sell('ali-left-behind')
    queryClient.setQueryData(['customers'], ['Asha'])
    const stop = useAuthStore.subscribe(({ user }) => seen.push(user?.id))

    await replaceSession(bea)
    await waitFor(() => expect(app.current.user?.id).toBe(bea.userId))
    // The first owner's data must be gone from the database and from the query cache; either could
    // show it to the second.
    expect(await readSales()).toEqual([])
    expect(queryClient.getQueryData(['customers'])).toBeUndefined()

    // Also when the register was closed in the meantime.
    closeApp()
    // With the app closed no listener sees the change. The next start finds a stored session whose
    // owner differs from the last user, and has to swap the sales then.
    await replaceSession(ali)
    expect((await start()).current.user?.id).toBe(ali.userId)
    expect(await readSales()).toEqual(['ali-left-behind'])
    stop()
  })

  test('and is refused when the sales of the first cannot be set aside', async () => {
    const app = await start()
    await act(() => app.current.signIn(ali.email, ali.password))
    await sell('ali-stuck')
    // Makes each insert into unsent_records fail, as a full disk would, so the first owner's sales
    // cannot be moved out of the way.
    await safeExecuteQuery(
      `CREATE TRIGGER full BEFORE INSERT ON unsent_records BEGIN SELECT RAISE(FAIL, 'disk is full'); END`,
    )
    await replaceSession(bea)
    await waitFor(() => expect(app.current.error).toMatch(/could not be set aside/))
    // Letting the second owner in would mix the two accounts' sales, so the new session is dropped
    // from the device as well.
    expect(app.current.user).toBeNull()
    expect(await findStoredSession()).toBeNull()
    await safeExecuteQuery('DROP TRIGGER full')
    await act(() => app.current.signIn(ali.email, ali.password))
    // The failed move left the sale where it was, and its owner finds it again.
    expect(await readSales()).toContain('ali-stuck')
  })
})

describe('without a network', () => {
  test('a session that expired over night opens the register at once, and is renewed later', async () => {
    const app = await start()
    await act(() => app.current.signIn(ali.email, ali.password))
    closeApp()
    // Done after closing, so that the running app cannot renew or overwrite the stored session.
    await expireSession()
    goOffline()
    const offline = await start()
    const { refresh_token } = offline.current.session!
    expect(offline.current.user?.id).toBe(ali.userId)
    goOnline()
    // A renewal brings a new refresh token, so a different one proves that the session was renewed
    // once the network came back.
    const isRenewed = () => expect(offline.current.session?.refresh_token).not.toBe(refresh_token)
    await waitFor(isRenewed)
  })

  test('the user who signed in last works without a session of the backend', async () => {
    const app = await start()
    await act(() => app.current.signIn(ali.email, ali.password))
    await waitFor(async () => expect((await getAuthDataFromSQLite())?.id).toBe(ali.userId))
    closeApp()
    // With the stored session gone, the local copy of the user is all that a start without a
    // network can go by.
    await forgetStoredSession()
    goOffline()
    const offline = await start()
    expect(offline.current).toMatchObject({
      isAuthenticated: true,
      user: { id: ali.userId, email: ali.email },
      session: { access_token: OFFLINE_ACCESS_TOKEN },
    })
    expect(getCachedUserId()).toBe(ali.userId)

    // Online, only the backend's own session counts.
    closeApp()
    goOnline()
    expect((await start()).current.user).toBeNull()
  })

  test('a sign-out is one, also for the next start and the next account', async () => {
    const app = await start()
    await act(() => app.current.signIn(ali.email, ali.password))
    // Kept for the late event below, which carries this session after it has ended.
    const ended = app.current.session
    goOffline()
    await act(async () => expect(await app.current.signOut()).toBe(true))
    // A renewal that was under way may answer after the sign-out. Its event must not sign the user
    // in again.
    await announce('TOKEN_REFRESHED', ended)
    expect(app.current.user).toBeNull()
    closeApp()
    expect((await start()).current.user).toBeNull()
    closeApp()
    goOnline()
    const next = await start()
    expect(next.current.user).toBeNull()

    await act(() => next.current.signIn(bea.email, bea.password))
    // The reverse case: a late sign-out event of the earlier account must not end the session of
    // the next one.
    await announce('SIGNED_OUT', null)
    expect(next.current.user?.id).toBe(bea.userId)
  })
})

// None of these answers says that the session itself is invalid, so the user has to stay signed in
// and able to sell.
test.each([
  { status: 401, body: { message: 'Invalid API key', hint: 'Double check your key' } },
  { status: 402, body: { message: 'This project is restricted' } },
  { status: 403, body: { message: 'Forbidden' } },
  { status: 409, body: { code: 409, error_code: 'conflict', msg: 'Too many concurrent token refreshes' } },
])('a platform that answers everything with $status signs nobody out', async ({ status, body }) => {
  const app = await start()
  await act(() => app.current.signIn(bea.email, bea.password))
  // Taken before the spy replaces it; the mock would otherwise call itself without end.
  const { now } = Date
  let late = 0
  const clock = jest.spyOn(Date, 'now').mockImplementation(() => now() + late)
  const line = jest
    .spyOn(globalThis, 'fetch')
    .mockImplementation(async () => new Response(JSON.stringify(body), { status }))
  const reference = `bea-sells-on-${status}`
  try {
    // The clock moves before expireSession, which reads it to set the expiry.
    late = 2 * 3_600_000
    await expireSession()
    // The client gives up after half a minute of tries.
    const renewal = supabase.auth.refreshSession()
    // Moves the clock past the limit while the renewal is under way, so the test need not wait for
    // real.
    late += 31_000
    await act(() => renewal)
    expect(app.current.user?.id).toBe(bea.userId)
    await sell(reference)
    closeApp()
    // The session must survive a restart too while the backend still refuses everything.
    const next = await start()
    expect(next.current.user?.id).toBe(bea.userId)
  } finally {
    // Restored even when a check fails, or the next case would start with a moved clock and a dead
    // line.
    line.mockRestore()
    clock.mockRestore()
  }
  // With the backend answering again, the same session renews and the sale made in between is
  // sent.
  await act(() => supabase.auth.refreshSession())
  await act(() => syncService.syncDataForUser(bea.userId))
  expect(await readSentSales(bea)).toContain(reference)
})

test('a session that the backend does not renew ends here too, and nothing is lost', async () => {
  const app = await start()
  await act(() => app.current.signIn(bea.email, bea.password))
  await sell('bea-unsent')
  // The global scope revokes all of the account's sessions, the app's included, although another
  // client asks for it.
  await bea.client.auth.signOut({ scope: 'global' })
  await expireSession()
  // Reading an expired session makes the client renew it. The backend refuses the revoked token,
  // and the app has to follow.
  await act(() => supabase.auth.getSession())
  await waitFor(() => expect(app.current.user).toBeNull())
  // The sale is set aside, not deleted: it is out of sight while nobody is signed in, and returns
  // with its owner.
  expect(await readSales()).toEqual([])

  await act(() => app.current.signIn(bea.email, bea.password))
  expect(await readSales()).toEqual(['bea-unsent'])
})

test('who was signed out while the register was closed is told of the sales that wait here', async () => {
  // A new account has no other sales waiting, so the count in the alert is exactly 1.
  const cora = await signUpOwner()
  const app = await start()
  await act(() => app.current.signIn(cora.email, cora.password))
  await sell('cora-waits')
  closeApp()
  // Removes the session while no app is open, so no sign-out runs that could send the sale or set
  // it aside.
  await forgetStoredSession()
  alertQueue.setState({ alerts: [] })

  expect((await start()).current.user).toBeNull()
  expect(alertQueue.getState().alerts).toMatchObject([{ title: 'Sales not sent yet: 1' }])
  expect(await readSales()).toEqual(['cora-waits'])
})

test('a sign-out that the backend refuses changes nothing', async () => {
  const app = await start()
  await act(() => app.current.signIn(ali.email, ali.password))
  await sell('ali-still-here')
  const member = aMember()
  useTeamStore.getState().setActiveTeamContext(await teamService.clockIn(member.id), member)
  // Only the logout request fails, so the app has to undo or hold back whatever its sign-out does
  // before it.
  await fail({ user: ali.userId, path: '/auth/v1/logout', status: 500 })
  await act(async () => expect(await app.current.signOut()).toBe(false))
  expect(app.current).toMatchObject({ user: { id: ali.userId }, isLoading: false })
  expect(app.current.error).not.toBeNull()
  expect(await readSales()).toContain('ali-still-here')
  // The member must also stay clocked in, both in the store and in the offline record, or work
  // time would end with a sign-out that never happened.
  const { currentTeamMember, currentSession } = useTeamStore.getState()
  expect(currentTeamMember).toBe(member)
  expect(await teamSyncService.getActiveOfflineClockSession(member.id)).toMatchObject({
    id: currentSession?.id,
  })
})

test('a link opens one session, on whatever ways it arrives', async () => {
  // Signing in on another client yields a second valid pair of tokens, as a mailed link would
  // carry.
  const { data } = await ali.client.auth.signInWithPassword(ali)
  const { access_token, refresh_token } = data.session!
  const url = `zolva://callback/verify#access_token=${access_token}&refresh_token=${refresh_token}`
  const app = await start()
  // The same link arrives twice, with an unrelated one between them. A version of 1 shows that it
  // was opened once.
  await act(async () => [url, 'zolva://items', url].forEach(openDeepLink))
  await waitFor(() => expect(app.current.user?.id).toBe(ali.userId))
  expect(app.current.signInVersion).toBe(1)

  // A link that carries an error shows its text, with the plus read as a space, and leaves the
  // current session alone.
  await act(async () => openDeepLink('zolva://callback/verify?error_description=Link+expired'))
  await waitFor(() => expect(app.current.error).toBe('Link expired'))
  expect(app.current.user?.id).toBe(ali.userId)
})

test.each(['callback/verify', 'callback/new-password'])(
  'a used link to %s that comes again with a restart ends no session, and proves nothing',
  async (path) => {
    const { data } = await ali.client.auth.signInWithPassword(ali)
    const { access_token, refresh_token } = data.session!
    const url = `zolva://${path}#access_token=${access_token}&refresh_token=${refresh_token}`
    await useInEarlierRun(url)
    // Renewing and then signing out everywhere makes the link's tokens worthless. The sign-in
    // after that gives the session that the old link must not disturb.
    await supabase.auth.refreshSession()
    await ali.client.auth.signOut({ scope: 'global' })
    await supabase.auth.signInWithPassword(ali)

    const app = await start()
    await act(async () => openDeepLink(url))
    expect(app.current).toMatchObject({ user: { id: ali.userId }, signInVersion: 0 })
    // Matters for the new-password link: a used one must not count as proof that its holder may
    // set a password.
    expect(useAuthStore.getState().recoveringUserId).toBeNull()
    // At a cold start the used link gives way to the first screen; in a running app, null leaves
    // the user where he is.
    expect(redirectSystemPath({ path: url, initial: true })).toBe('/')
    expect(redirectSystemPath({ path: url, initial: false })).toBeNull()
  },
)

// The limit lies between 290 and 310 seconds. Two hours left also leads to a renewal, so a long
// remaining time is not simply accepted.
test.each([
  { expiresIn: 290, isRenewed: true },
  { expiresIn: 310, isRenewed: false },
  { expiresIn: 2 * 3600, isRenewed: true },
])('a session with $expiresIn seconds left is renewed: $isRenewed', async ({ expiresIn, isRenewed }) => {
  // Has to watch before the start, as the app sets its timer while mounting.
  const everyMinute = jest.spyOn(globalThis, 'setInterval')
  const app = await start()
  await act(() => app.current.signIn(ali.email, ali.password))
  const session = { ...app.current.session!, expires_at: Math.floor(Date.now() / 1000) + expiresIn }
  await LargeSecureStore.setItem(supabase.auth['storageKey'], JSON.stringify(session))
  // Picks the timer that runs each minute by its interval. Its callback is then called directly,
  // so the test does not wait a minute.
  const [check] = everyMinute.mock.calls.find(([, ms]) => ms === 60_000)!
  await act(async () => check())
  const isNew = () => app.current.session!.refresh_token !== session.refresh_token
  if (isRenewed) await waitFor(() => expect(isNew()).toBe(true))
  else expect(isNew()).toBe(false)
  everyMinute.mockRestore()
})
