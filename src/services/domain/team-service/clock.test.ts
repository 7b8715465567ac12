/*
 * Follows clock sessions through `teamService`, from clock-in to the rows that reach the backend.
 * `beforeEach` wipes the device, signs in a new owner and hires Ada and Ben at the harbour, so
 * that no test builds on another's rows. Tests then change the network, the offline tables or the
 * backend directly, act, and compare three views: the operator in memory, the offline tables and
 * the backend. Most pushes are requested explicitly with `syncOfflineClockSessions`; the automatic
 * clock-out sends by itself.
 */
import { failNext, goOffline, goOnline, openShop, signInNewOwner } from '@test/owner-session'
import { aSession } from '@test/team'

import { executeSelectQuery, safeExecuteQuery } from '@/services/platform/database/engine'
import { clearAllOfflineDatabaseData } from '@/services/platform/database/wipe'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { randomUUID } from '@/services/platform/device/random'
import { supabase } from '@/services/platform/supabase'
import type { ClockSession, ShiftLog, TeamMember } from '@/types/team'

import { hoursWorked } from './hours'
import { teamService } from './index'

let harbour: string
let ada: TeamMember
let ben: TeamMember

const hire = async (preferred_name: string, pin_code: string) => {
  const member = await teamService.createTeamMember({ preferred_name, pin_code, location_id: harbour })
  return (await teamService.getTeamMemberById(member.id))!
}

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  teamService.clearCurrentSession()
  await clearAllOfflineDatabaseData()
  // Tests query `shift_logs` without a filter and expect exactly one row, which needs an owner
  // without earlier logs.
  await signInNewOwner()
  // Must come before the hires, which use its id. The shop opened last is also where a clock-in
  // without a location lands.
  harbour = openShop()
  ada = await hire('Ada', '1111')
  ben = await hire('Ben', '2222')
})
afterEach(goOnline)

const shiftLogs = () =>
  executeSelectQuery<ShiftLog>('SELECT * FROM offline_shift_logs ORDER BY clock_in_time')
const events = () =>
  executeSelectQuery<{ action: string; notes: string }>('SELECT * FROM offline_clock_events ORDER BY rowid')
/**
 * Session, member and shift log are set and cleared together. While somebody works, the first and
 * third entries are the same session id.
 */
const operator = () => [
  teamService.currentSession?.id,
  teamService.getCurrentTeamMember()?.id,
  teamService.getCurrentShiftLog()?.clock_session_id,
]
const nobody = [undefined, undefined, undefined]

const onBackend = async (id: string) =>
  (await supabase.from('clock_sessions').select('*').eq('id', id).maybeSingle().throwOnError()).data

// 08:00 to 16:20 is 8 hours 20 minutes, or 8.333, which becomes 8.33. A negative result is passed
// on, so callers that store hours have to clamp it themselves, as the automatic clock-out does.
test.each([
  { why: 'rounded to hundredths', from: '08:00', to: '16:20', hours: 8.33 },
  { why: 'a clock that was set back', from: '09:00', to: '08:30', hours: -0.5 },
])('hours worked: $why', ({ from, to, hours }) =>
  expect(hoursWorked(`2026-01-05T${from}:00Z`, `2026-01-05T${to}:00Z`)).toBe(hours),
)

test('a day without a network reaches the backend whole', async () => {
  goOffline()
  const session = await teamService.clockIn(ada.id, 'Harbour')
  expect(operator()).toEqual([session.id, ada.id, session.id])
  // Moves the start back 8 hours in the table. The clock-out returns 8 hours only if it reads the
  // stored start, not the one in memory.
  const morning = new Date(Date.now() - 8 * 3_600_000).toISOString()
  await safeExecuteQuery('UPDATE offline_clock_sessions SET clock_in_time = ?', [morning])
  expect(await teamService.clockOut(session.id, 'Closing time')).toMatchObject({
    id: session.id,
    total_hours: 8,
    is_active: false,
  })
  expect(operator()).toEqual(nobody)
  expect(await events()).toMatchObject([
    { action: 'clock_in', notes: 'Harbour' },
    { action: 'clock_out', notes: 'Closing time' },
  ])

  await goOnline()
  await teamService.syncOfflineClockSessions()
  // Nothing may be left waiting after one push, although session, events and shift log all piled
  // up offline.
  expect(await teamService.getPendingClockSyncCount()).toBe(0)
  expect(await onBackend(session.id)).toMatchObject({
    team_member_id: ada.id,
    location_id: harbour,
    total_hours: 8,
    is_active: false,
    notes: 'Closing time',
  })
  const { data: logs } = await supabase.from('shift_logs').select('*').throwOnError()
  expect(logs).toMatchObject([{ clock_session_id: session.id, status: 'completed', actual_hours: 8 }])
})

test('sessions reach the backend while reachability is not known; a refused one waits', async () => {
  // Null means that reachability is unknown, which must not count as offline, or the push would be
  // skipped.
  reportNetworkState({ isConnected: true, isInternetReachable: null })
  const closed = await teamService.clockIn(ada.id)
  await teamService.clockOut(closed.id)
  // Makes the next insert into `clock_sessions` fail. The push itself still resolves, and the
  // session stays on the device for the following one.
  await failNext(ada.business_owner_id, 'POST', 'clock_sessions')
  await teamService.syncOfflineClockSessions()
  expect(await onBackend(closed.id)).toBeNull()

  const open = await teamService.clockIn(ben.id)
  await teamService.syncOfflineClockSessions()
  expect(await onBackend(closed.id)).toMatchObject({ is_active: false })
  expect(await onBackend(open.id)).toMatchObject({ is_active: true })
  // Ada's clock-in and clock-out and Ben's clock-in make three.
  expect(await events()).toMatchObject(Array(3).fill({ sync_status: 'synced' }))
})

test('whoever leaves at once stays away, and the shift log ends too', async () => {
  const session = await teamService.clockIn(ada.id)
  await teamService.clockOut(session.id)
  const next = await teamService.clockIn(ben.id)
  // All three parts must be Ben's. Anything late from Ada's short session that reset the operator
  // would show up here.
  expect(operator()).toEqual([next.id, ben.id, next.id])
  expect((await shiftLogs()).map(({ clock_session_id, status }) => [clock_session_id, status])).toEqual([
    [session.id, 'completed'],
    [next.id, 'active'],
  ])
  expect((await events()).map(({ action }) => action)).toEqual(['clock_in', 'clock_out', 'clock_in'])
})

test('a clock-out ends the shift log of its own session, not one left open before', async () => {
  const forgotten = await teamService.clockIn(ada.id)
  // Ends the session row but not its shift log, which leaves an active log behind. Both logs
  // belong to Ada, so the clock-out has to pick by session id, not by member.
  await safeExecuteQuery('UPDATE offline_clock_sessions SET is_active = 0')
  const session = await teamService.clockIn(ada.id)
  await teamService.clockOut(session.id)
  expect((await shiftLogs()).map(({ clock_session_id, status }) => [clock_session_id, status])).toEqual([
    [forgotten.id, 'active'],
    [session.id, 'completed'],
  ])
})

test('a member is clocked in once, however often and wherever', async () => {
  // Two calls at once, then a third for another location while the session is open. All must
  // return the same id, with one shift log and one event written between them.
  const asked = await Promise.all([1, 2].map(() => teamService.clockIn(ada.id, 'Harbour')))
  const market = await teamService.clockIn(ada.id, 'Market', null, openShop())
  expect(new Set([...asked, market].map(({ id }) => id)).size).toBe(1)
  expect([await shiftLogs(), await events()]).toEqual([[expect.anything()], [expect.anything()]])
})

test('hours that have ended do not grow', async () => {
  const { id } = await teamService.clockIn(ada.id)
  await teamService.clockOut(id, 'Done')
  // Puts the end a minute earlier, so that a second clock-out which set a new time would be
  // noticed. It must return the stored end and note and add no third event.
  const early = new Date(Date.now() - 60_000).toISOString()
  await safeExecuteQuery('UPDATE offline_clock_sessions SET clock_out_time = ?', [early])
  expect(await teamService.clockOut(id, 'Again')).toMatchObject({ clock_out_time: early, notes: 'Done' })
  expect(await events()).toHaveLength(2)
})

test('an unknown session cannot be closed, and the operator stays', async () => {
  const { id } = await teamService.clockIn(ada.id)
  await expect(teamService.clockOut(randomUUID())).rejects.toThrow('Session not found')
  expect(teamService.currentSession?.id).toBe(id)
})

test('a clock-in is written whole or not at all', async () => {
  // With the table renamed, writing the shift log fails in the middle of a clock-in. Afterwards
  // neither an event nor an open session may remain, so the writes have to be undone together.
  await safeExecuteQuery('ALTER TABLE offline_shift_logs RENAME TO away')
  await expect(teamService.clockIn(ada.id)).rejects.toThrow('offline_shift_logs')
  await safeExecuteQuery('ALTER TABLE away RENAME TO offline_shift_logs')
  expect(await events()).toEqual([])
  expect(await teamService.getCurrentActiveSession()).toBeNull()
})

test.each([
  { why: 'the clock button', act: (id: string) => teamService.clockOut(id) },
  { why: 'a sign-out', act: () => teamService.autoClockOutActiveSessions() },
  {
    why: 'a clock-in, which begins a new one',
    // Ada's old session still looks open on this device. Clocking in must find out that it has
    // ended elsewhere and return a new id.
    act: async (id: string) => expect((await teamService.clockIn(ada.id)).id).not.toBe(id),
  },
])('a session that another register has closed is not lengthened by $why', async ({ act }) => {
  const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString()
  // Offline, the start can be moved before anything is sent, so the backend first sees a session
  // that began 15 hours ago.
  goOffline()
  const { id } = await teamService.clockIn(ada.id)
  for (const table of ['offline_clock_sessions', 'offline_shift_logs'])
    await safeExecuteQuery(`UPDATE ${table} SET clock_in_time = ?`, [hoursAgo(15)])
  await goOnline()
  await teamService.syncOfflineClockSessions()
  // From 15 to 6.67 hours ago is 8.33 hours. If this device closed the session by its own clock,
  // about 15 hours would be stored instead.
  const closed = { is_active: false, clock_out_time: hoursAgo(6.67), total_hours: 8.33 }
  await supabase.from('clock_sessions').update(closed).eq('id', id).throwOnError()

  await act(id)
  await teamService.syncOfflineClockSessions()
  expect(await onBackend(id)).toMatchObject({ is_active: false, total_hours: 8.33 })
  // The shift log was still active here, and it must take over the 8.33 hours as well.
  const { data: logs } = await supabase.from('shift_logs').select('*').eq('clock_session_id', id)
  expect(logs).toMatchObject([{ status: 'completed', actual_hours: 8.33 }])
})

describe('a session of another register', () => {
  let elsewhere: ClockSession

  beforeEach(async () => {
    elsewhere = aSession({ team_member_id: ada.id, location_id: harbour })
    // `team_member` is joined data, not a column of `clock_sessions`, so it is taken out before
    // the insert.
    const { team_member: _, ...row } = elsewhere
    await supabase.from('clock_sessions').insert(row).throwOnError()
  })

  test('is found at its location and ended here', async () => {
    // The new shop has no session, so the one at the harbour must not be offered. It also becomes
    // the current location, which is why the harbour is passed explicitly from here on.
    expect(await teamService.getCurrentActiveSession(openShop())).toBeNull()
    expect(await teamService.getCurrentActiveSession(harbour)).toMatchObject({
      id: elsewhere.id,
      team_member: { id: ada.id, preferred_name: 'Ada' },
    })
    expect(teamService.getCurrentTeamMember()?.id).toBe(ada.id)
    await teamService.clockOut(elsewhere.id)
    // Not sent yet, so the backend still takes it for open.
    expect(await teamService.getCurrentActiveSession(harbour)).toBeNull()
    await teamService.syncOfflineClockSessions()
    expect(await onBackend(elsewhere.id)).toMatchObject({ is_active: false, team_member_id: ada.id })
  })
})

test('this device’s open session is found after a restart, with its shift log for the sales', async () => {
  const session = await teamService.clockIn(ada.id)
  // Imitates a restart: the operator in memory is gone, the tables remain. Being offline then
  // rules out the backend as the source.
  teamService.clearCurrentSession()
  goOffline()
  expect(await teamService.getCurrentActiveSession()).toMatchObject({ id: session.id, is_active: true })
  expect(await teamService.getActiveShiftLog(ada.id)).toMatchObject({ clock_session_id: session.id })
  expect(operator()).toEqual([session.id, ada.id, session.id])
})

describe('the automatic clock-out', () => {
  test('closes a location’s sessions and leaves the others alone', async () => {
    const atHarbour = await teamService.clockIn(ada.id)
    // Opened between the two clock-ins, so Ada's session belongs to the harbour and Ben's to the
    // market.
    const market = openShop()
    const atMarket = await teamService.clockIn(ben.id)
    await teamService.syncOfflineClockSessions()
    await teamService.autoClockOutActiveSessions(harbour)
    // Ben is the operator and his session is at the market, so closing the harbour must not reset
    // him.
    expect(teamService.currentSession?.id).toBe(atMarket.id)
    // No push is requested here, because the automatic clock-out has already sent the closed
    // session.
    expect(await onBackend(atHarbour.id)).toMatchObject({
      is_active: false,
      notes: 'Auto clock-out on app restart/sign-out',
    })
    expect(await onBackend(atMarket.id)).toMatchObject({ is_active: true })
    await teamService.autoClockOutActiveSessions(market)
    expect(operator()).toEqual(nobody)
  })

  test('ends the operator’s work offline too', async () => {
    await teamService.clockIn(ada.id, 'Harbour')
    goOffline()
    await teamService.autoClockOutActiveSessions(harbour)
    // The push does nothing offline, yet the operator is cleared, since closing on the device does
    // not depend on it.
    expect(operator()).toEqual(nobody)
    expect(await teamService.getCurrentActiveSession(harbour)).toBeNull()
    expect(await shiftLogs()).toMatchObject([{ status: 'completed', actual_hours: expect.any(Number) }])
  })
})

describe('the clock gate', () => {
  test('is closed by a member on this device, without a question to the backend', async () => {
    // Merely watches `fetch` without replacing it. Hiring has left the members on this device, so
    // the gate can decide from those copies.
    const requests = jest.spyOn(globalThis, 'fetch')
    const status = await teamService.getTeamClockGateStatus()
    expect(status).toMatchObject({ hasTeamMembers: true, requiresClockIn: true, activeSession: null })
    const { id } = await teamService.clockIn(ada.id)
    expect(await teamService.getTeamClockGateStatus()).toMatchObject({
      requiresClockIn: false,
      activeSession: { id },
    })
    expect(requests).not.toHaveBeenCalled()
  })

  test('asks the backend when this device knows nobody', async () => {
    await safeExecuteQuery('DELETE FROM offline_team_members')
    expect(await teamService.hasNonOwnerTeamMembers()).toBe(true)
    expect(await teamService.getNonOwnerTeamMemberCount()).toBe(2)
    // Deleted again, because the lookup above may have stored the members it found. Offline and
    // without copies the answer is unknown, so the call must reject instead of returning false.
    await safeExecuteQuery('DELETE FROM offline_team_members')
    goOffline()
    await expect(teamService.hasNonOwnerTeamMembers()).rejects.toThrow(
      'Offline with no cached non-owner team members',
    )
  })
})

// Must be the last test: for a while after it, the backend is not asked.
test('a dead link keeps nobody from clocking in or selling', async () => {
  // The requests stay pending forever, so only a time limit ends the first lookup.
  const requests = jest.spyOn(globalThis, 'fetch').mockReturnValue(new Promise(() => undefined))
  expect(await teamService.getCurrentActiveSession(harbour)).toBeNull()
  // Taken after the first lookup has given up. The count must stay the same through everything
  // below, which shows that later calls go without the backend instead of waiting again.
  const asked = requests.mock.calls.length
  expect(await teamService.getCurrentActiveSession(harbour)).toBeNull()
  expect(await teamService.getActiveShiftLog(ben.id)).toBeNull()
  const session = await teamService.clockIn(ada.id)
  expect(await teamService.getActiveShiftLog(ada.id)).toMatchObject({ clock_session_id: session.id })
  await teamService.autoClockOutActiveSessions(harbour)
  expect(operator()).toEqual(nobody)
  expect(requests).toHaveBeenCalledTimes(asked)
})
