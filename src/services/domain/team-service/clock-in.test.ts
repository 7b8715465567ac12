/*
 * Runs PIN clock-in from the entered digits to the team store, the offline tables, the backend
 * rows and the audit events. Ada and Ben are hired once for all tests, while `afterEach` empties
 * the device's copies of members and sessions. Each test therefore starts with a device that knows
 * nobody, and a member becomes known here by a first PIN entry online. The `attempts` array
 * collects the emitted events of the current test.
 */
import { goOffline, goOnline, openShop, signInNewOwner } from '@test/owner-session'
import { theOwner } from '@test/team'
import { until } from '@test/until'

import { safeExecuteQuery } from '@/services/platform/database/engine'
import { queryRecords } from '@/services/platform/database/records'
import { appEvents, type AppEvents } from '@/services/platform/events'
import { supabase } from '@/services/platform/supabase'
import { useTeamStore } from '@/store/useTeamStore'
import type { TeamMember } from '@/types/team'

import { checkTeamAvailability, clockInWithPin } from './clock-in'
import { teamService } from './index'

const store = useTeamStore.getState
const attempts: AppEvents['pos_employee_pin_attempt'][] = []
// Subscribed once for all tests, so `beforeEach` must empty this same array in place.
appEvents.on('pos_employee_pin_attempt', (attempt) => attempts.push(attempt))

let ada: TeamMember
let ben: TeamMember
let shopId: string

const hire = (preferred_name: string, pin_code: string) =>
  teamService.createTeamMember({ preferred_name, pin_code, location_id: shopId })

beforeAll(async () => {
  await signInNewOwner()
  shopId = openShop()
  ada = await hire('Ada', '1111')
  ben = await hire('Ben', '2222')
})
beforeEach(() => {
  attempts.length = 0
  for (const level of ['log', 'warn', 'error'] as const) jest.spyOn(console, level).mockImplementation()
})
// Real timers come back first, because a wait in the cleanup would hang on a faked clock. Only
// local rows are deleted; what a test sent stays on the backend.
afterEach(async () => {
  jest.useRealTimers()
  await goOnline()
  for (const table of ['offline_clock_sessions', 'offline_team_members']) {
    await safeExecuteQuery(`DELETE FROM ${table}`)
  }
  teamService.clearCurrentSession()
  // This must also reset `clockGateHasTeamMembers`. `checkTeamAvailability` sets it on success and
  // falls back to it on errors, so a leftover true would spoil the owner-only case below.
  store().clearTeamData()
})

const sessions = () =>
  queryRecords<{ team_member_id: string; is_active: number; notes: string | null }>(
    'offline_clock_sessions',
    '',
    [],
    'clock_in_time',
  )

test('a PIN opens the register; another member’s closes the first one’s session', async () => {
  expect(await clockInWithPin('1111')).toMatchObject({ member: { id: ada.id } })
  const { currentSession } = store()
  expect(store()).toMatchObject({ teamPinValidated: true, currentTeamMember: { id: ada.id } })

  // After an idle lock the session goes on.
  store().setTeamPinValidated(false)
  await clockInWithPin('1111')
  expect(store()).toMatchObject({ teamPinValidated: true, currentSession: { id: currentSession!.id } })

  expect(await clockInWithPin('2222')).toMatchObject({ member: { id: ben.id } })
  expect(store()).toMatchObject({ currentTeamMember: { id: ben.id }, currentSession: { is_active: true } })
  expect(teamService.getCurrentTeamMember()).toMatchObject({ id: ben.id })
  // Two rows for three PIN entries show that Ada's second entry went on with her first session.
  expect(await sessions()).toMatchObject([
    { team_member_id: ada.id, is_active: 0, notes: 'Clocked out during team member switch' },
    { team_member_id: ben.id, is_active: 1 },
  ])
  expect(attempts).toMatchObject([
    { success: true, teamMemberId: ada.id, locationId: shopId },
    { success: true, teamMemberId: ada.id },
    { success: true, teamMemberId: ben.id },
  ])
})

test('whoever has clocked out at another register begins anew here', async () => {
  await clockInWithPin('1111')
  const { id } = store().currentSession!
  await teamService.syncOfflineClockSessions()
  const closed = { is_active: false, total_hours: 8, notes: 'Manual clock-out from tab' }
  // Written straight to the backend, so this device still takes the session for open.
  await supabase.from('clock_sessions').update(closed).eq('id', id).throwOnError()

  store().setTeamPinValidated(false)
  expect(await clockInWithPin('1111')).toMatchObject({ member: { id: ada.id } })
  // `clockInWithPin` admits Ada before `goOn` has heard from the backend, so the new session
  // replaces the old one a little later.
  await until(async () => store().currentSession!.id !== id)
  expect(store()).toMatchObject({ currentSession: { team_member_id: ada.id, is_active: true } })

  // Pushing once more shows that the device's own copy does not overwrite the 8 hours entered
  // elsewhere.
  await teamService.clockOut(store().currentSession!.id)
  await teamService.syncOfflineClockSessions()
  const { data } = await supabase.from('clock_sessions').select('total_hours').eq('id', id).throwOnError()
  expect(data).toEqual([{ total_hours: 8 }])
})

test.each([
  { why: 'stays clocked in while at work there', pins: ['2222'], isActive: true },
  { why: 'leaves once having worked here', pins: ['1111', '2222'], isActive: false },
])('a colleague from another register $why', async ({ pins, isActive }) => {
  // Inserted on the backend alone, as another register would have done. With only Ben's PIN,
  // nothing here touches Ada's row. With hers first, Ben's entry clocks her out here, and the push
  // ends the row from the other register too.
  const { data: there } = await supabase
    .from('clock_sessions')
    .insert({ team_member_id: ada.id, location_id: shopId, clock_in_time: new Date().toISOString() })
    .select()
    .single()
    .throwOnError()
  for (const pin of pins) await clockInWithPin(pin)
  expect(store().currentTeamMember).toMatchObject({ id: ben.id })
  await teamService.syncOfflineClockSessions()
  const { data } = await supabase.from('clock_sessions').select('is_active').eq('id', there.id)
  expect(data).toEqual([{ is_active: isActive }])
  // Ben is still clocked in, and `afterEach` would delete just the local row.
  await teamService.autoClockOutActiveSessions()
})

test('offline, the members whom the device knows clock in; the others are refused', async () => {
  // Puts Ada on the device while it is online. Ben has not used his PIN in this test, so offline
  // he is refused like a wrong PIN.
  await clockInWithPin('1111')
  goOffline()
  expect(await clockInWithPin('2222')).toEqual({ error: 'Invalid PIN - Please try again' })
  expect(store().currentTeamMember).toMatchObject({ id: ada.id })
  expect(attempts.at(-1)).toEqual({ success: false, locationId: shopId, timestamp: expect.any(Number) })
  store().setTeamPinValidated(false)
  expect(await clockInWithPin('1111')).toMatchObject({ member: { id: ada.id } })
})

test('a link that never answers is given up', async () => {
  jest.useFakeTimers()
  jest.spyOn(globalThis, 'fetch').mockReturnValue(new Promise(() => {}))
  // Not awaited yet: the faked clock stands still until the next line moves it by 12,000 ms, the
  // limit for the lookup.
  const result = clockInWithPin('1111')
  await jest.advanceTimersByTimeAsync(12_000)
  expect(await result).toEqual({ error: 'Request timed out. Check your connection and try again.' })
  expect(attempts).toMatchObject([{ success: false, error: 'PIN authentication timed out after 12 seconds' }])
})

test('whoever tries one PIN after the other waits longer and longer, an own PIN in between or not', async () => {
  await clockInWithPin('1111')
  goOffline()
  jest.useFakeTimers()
  const start = Date.now()
  // Every fifth round adds Ada's correct PIN, six times in all. If a correct PIN reset the delay,
  // no run of wrong ones would exceed five, and the total would stay small.
  for (let tries = 1; tries <= 30; tries++) {
    for (const pin of tries % 5 ? ['9999'] : ['9999', '1111']) {
      const result = clockInWithPin(pin)
      await jest.runAllTimersAsync()
      await result
    }
  }
  // `Date.now` is faked too, so the difference is the time spent in timers: more than five minutes
  // for 30 wrong PINs.
  expect(Date.now() - start).toBeGreaterThan(300_000)
})

test.each([
  { why: 'the device knows a member', offline: true, knows: () => ada, isAvailable: true },
  { why: 'the backend does', offline: false, isAvailable: true },
  {
    why: 'offline, with only the owner on this device',
    offline: true,
    // `knows` fills the store, not the offline table. Offline the lookup therefore throws, and the
    // answer comes from the store's members.
    knows: () => theOwner(),
    isAvailable: false,
  },
])('only a PIN opens the register: $isAvailable, $why', async ({ offline, knows, isAvailable }) => {
  if (offline) goOffline()
  if (knows) store().setTeamMembers([knows()])
  expect(await checkTeamAvailability()).toBe(isAvailable)
})
