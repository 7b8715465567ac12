/*
 * Checks how clock sessions, events and shift logs get from the local tables to the backend.
 * Before each test a new owner signs in and hires a member; the test then writes rows on the
 * device, runs the sends and compares what the backend has with what the device still holds as
 * pending. Some tests step in at fetch to change the device in the middle of a request.
 */
import { failNext, goOffline, goOnline, signInNewOwner } from '@test/owner-session'

import type { SupabaseClient } from '@supabase/supabase-js'

import { signUpOwner } from '@test/backend'
import { aMember, aSession } from '@test/team'
import { executeSelectQuery, safeExecuteQuery } from '@/services/platform/database/engine'
import { insertRows } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { randomUUID } from '@/services/platform/device/random'
import { supabase } from '@/services/platform/supabase'
import type { ClockSession, ShiftLog } from '@/types/team'

import { readVerdicts } from './send-clock-data'
import type { ClockEvent } from './clock-records'
import { teamSyncService } from './team-sync-service'

let ownerId: string
let ada: string

/**
 * Takes the client, so that a member of another business can be inserted under that business's own
 * account.
 */
async function hire(client: Pick<SupabaseClient, 'from'>, business_owner_id: string): Promise<string> {
  const { id, preferred_name, pin_code } = aMember()
  await client.from('team_members').insert({ id, business_owner_id, preferred_name, pin_code }).throwOnError()
  return id
}

beforeEach(async () => {
  for (const table of ['clock_sessions', 'shift_logs', 'clock_events'])
    await safeExecuteQuery(`DELETE FROM offline_${table}`)
  ownerId = await signInNewOwner()
  ada = await hire(supabase, ownerId)
})
afterEach(goOnline)

const openSession = (over: Partial<ClockSession> = {}) =>
  teamSyncService.createOfflineClockSession(aSession({ team_member_id: ada, ...over }))

/**
 * minute(0) is 08:00 UTC and minute(90) is 09:30, in the text form of toISOString, so that times
 * can be compared as text.
 */
const minute = (count: number) => new Date(Date.UTC(2025, 2, 1, 8, count)).toISOString()

/**
 * Unless told otherwise, the event names a session that does not exist on the device, so no
 * session that is sent can settle it.
 */
const queueEvent = (over: Partial<ClockEvent> = {}) =>
  teamSyncService.queueClockEvent({
    id: randomUUID(),
    clock_session_id: randomUUID(),
    team_member_id: ada,
    location_id: null,
    action: 'clock_in',
    event_time: minute(0),
    notes: null,
    ...over,
  })

const openShiftLog = ({ id, clock_in_time, team_member_id }: ClockSession): Promise<ShiftLog> =>
  teamSyncService.createOfflineShiftLog({
    id: randomUUID(),
    clock_session_id: id,
    clock_in_time,
    team_member_id,
    status: 'active',
    shift_id: null,
    location_id: null,
    clock_out_time: null,
    actual_hours: null,
    notes: null,
    scheduled_start: null,
    scheduled_end: null,
  })

const closed = { clock_out_time: minute(60), total_hours: 1, is_active: false }

/**
 * One after the other, in the order of the service: the results read as events, sessions, shift
 * logs.
 */
const sendAll = async () => [
  await teamSyncService.syncPendingClockEvents(),
  await teamSyncService.syncPendingClockSessions(),
  await teamSyncService.syncPendingShiftLogs(),
]

const readSession = async (id: string) =>
  (await supabase.from('clock_sessions').select('*').eq('id', id)).data?.[0]

const listEvents = () =>
  executeSelectQuery<ClockEvent & { sync_status: string }>(
    'SELECT * FROM offline_clock_events ORDER BY event_time',
  )

test('a clock-out while the clock-in is on its way is sent after it', async () => {
  const { id } = await openSession()
  const reallyFetch = globalThis.fetch
  // The row has been read and the request built when the clock-out is written, so the backend gets
  // the open session. The changed updated_at then keeps the row pending, and the second run sends
  // the clock-out.
  jest.spyOn(globalThis, 'fetch').mockImplementationOnce(async (...request) => {
    await teamSyncService.updateOfflineClockSession(id, closed)
    return reallyFetch(...request)
  })
  await teamSyncService.syncPendingClockSessions()
  expect(await readSession(id)).toMatchObject({ is_active: true })
  expect(await teamSyncService.getPendingSyncCount()).toBe(1)
  await teamSyncService.syncPendingClockSessions()
  expect(await readSession(id)).toMatchObject({ is_active: false, total_hours: 1 })
  expect(await teamSyncService.getPendingSyncCount()).toBe(0)
})

test('a session tells when its member was seen here: by PINs and sales, once in five minutes', async () => {
  const session = await openSession({ clock_in_time: minute(0) })
  const log = await openShiftLog(session)
  for (const count of [10, 11, 90]) await teamSyncService.noteSeen(session.id, minute(count))
  const sale = { reference: 'A', api_source: 'CASH', amount: 1000, product: 'Soda', callback: '', hash: '' }
  const customer = { client_username: 'Olive', mobile_no: '', callback_status: 'Success' }
  // The sales name the shift log, not the session; the log leads from them to it.
  await writeTransaction((tx) =>
    insertRows(
      tx,
      'payments',
      [40, 42].map((count) => ({ ...sale, ...customer, shift_log_id: log.id, created_at: minute(count) })),
    ),
  )
  await teamSyncService.syncPendingClockSessions()
  const { seen_at } = (await readSession(session.id))!
  // 11 is within five minutes of 10 and 42 of 40, so both drop out. The backend may write times in
  // another form, hence the way through Date.
  expect(seen_at.map((time: string) => new Date(time).toISOString())).toEqual([10, 40, 90].map(minute))
})

test('events go 25 at a time, the oldest first; a session that arrives settles its own', async () => {
  const { id } = await openSession()
  // Queued from minute 29 down to 0, so that sending by insertion order would pick the wrong 25.
  for (const count of [...Array(30).keys()].reverse()) {
    await queueEvent({ clock_session_id: id, event_time: minute(count) })
  }
  expect(await teamSyncService.syncPendingClockEvents()).toBe(25)
  const waiting = (await listEvents()).filter(({ sync_status }) => sync_status === 'pending')
  expect(waiting.map(({ event_time }) => event_time)).toEqual([25, 26, 27, 28, 29].map(minute))
  // The session is sent and marks the five waiting events as synced, so no second call for events
  // is needed.
  expect(await teamSyncService.syncPendingClockSessions()).toBe(1)
  expect(await teamSyncService.getPendingSyncCount()).toBe(0)
})

test('a session of another business’s member is never sent, its shift log is', async () => {
  const other = await signUpOwner()
  const stranger = await hire(other.client, other.userId)
  const session = await openSession({ team_member_id: stranger })
  await queueEvent({ clock_session_id: session.id, team_member_id: stranger })
  await openShiftLog(session)
  // The event goes first and comes back as a conflict, which is not counted and is noted on the
  // session too. That takes the session out of the next step, but not the shift log: 0, 0, 1.
  expect(await sendAll()).toEqual([0, 0, 1])
  expect(await listEvents()).toMatchObject([{ sync_status: 'conflict', conflict_status: 'other_account' }])
  // The clock-out changes the session but leaves its conflict_status, which still keeps it from
  // being sent.
  await teamSyncService.updateOfflineClockSession(session.id, closed)
  expect(await sendAll()).toEqual([0, 0, 0])
  expect(await readSession(session.id)).toBeUndefined()
})

test('what the backend refuses waits for the next run and holds up nothing else', async () => {
  const refused = await openSession()
  const accepted = await openSession()
  await queueEvent()
  // Each of these fails one request: the event call, and the post of the session opened first. The
  // second session still arrives, and the next run sends what was left.
  await failNext(ownerId, 'POST', 'rpc/sync_clock_events')
  await failNext(ownerId, 'POST', 'clock_sessions')
  expect(await sendAll()).toEqual([0, 1, 0])
  expect([await readSession(refused.id), await readSession(accepted.id)]).toEqual([
    undefined,
    expect.anything(),
  ])
  expect(await listEvents()).toMatchObject([
    { sync_status: 'pending', sync_attempts: 1, last_sync_error: expect.any(String) },
  ])
  expect(await sendAll()).toEqual([1, 1, 0])
  expect(await listEvents()).toMatchObject([{ sync_status: 'synced', last_sync_error: null }])
})

test('a run that is asked for during another is not lost', async () => {
  const first = await openSession()
  const running = teamSyncService.syncPendingClockSessions()
  const reallyFetch = globalThis.fetch
  let asked: Promise<number> | undefined
  let second: ClockSession | undefined
  jest.spyOn(globalThis, 'fetch').mockImplementationOnce(async (...request) => {
    second = await openSession()
    // Must not be awaited here: the second run waits in the queue for this first one, which would
    // then never end. The first has already read its rows, so each run sends one session.
    asked = teamSyncService.syncPendingClockSessions()
    return reallyFetch(...request)
  })
  expect([await running, await asked]).toEqual([1, 1])
  expect([await readSession(first.id), await readSession(second!.id)]).toEqual([
    expect.anything(),
    expect.anything(),
  ])
})

test('nothing is sent before the device knows that it has internet', async () => {
  await openSession()
  const requests = jest.spyOn(globalThis, 'fetch')
  // Connected, but whether the internet can be reached is unknown: this counts as not online.
  reportNetworkState({ isConnected: true, isInternetReachable: null })
  expect(await sendAll()).toEqual([0, 0, 0])
  expect(requests).not.toHaveBeenCalled()
})

test('requests in a row start one run', async () => {
  jest.useFakeTimers({ doNotFake: ['nextTick', 'queueMicrotask', 'setImmediate'] })
  try {
    const send = jest.spyOn(teamSyncService, 'syncPendingClockEvents')
    // Each request clears the timer of the one before. Without that, all three would fire within
    // the 1000 ms.
    for (const delay of [0, 500, 0]) teamSyncService.requestClockSync(delay)
    jest.advanceTimersByTime(1000)
    expect(send).toHaveBeenCalledTimes(1)
  } finally {
    jest.useRealTimers()
  }
})

test('a row that cannot be written is no success', async () => {
  goOffline()
  const session = await openSession()
  // The first refusal comes from an id that is already there, the second from one that is not.
  await expect(teamSyncService.createOfflineClockSession(session)).rejects.toThrow()
  await expect(teamSyncService.updateOfflineClockSession(randomUUID(), closed)).rejects.toThrow()
})

test('only what is closed, sent and old is cleaned up', async () => {
  const old = '2020-01-01T00:00:00.000Z'
  // In order: closed, sent and old; still open; without the old time; not sent yet. Only the first
  // meets all conditions, so the other three are left.
  const ids = [randomUUID(), randomUUID(), randomUUID(), randomUUID()]
  for (const id of ids)
    await openSession({ id, is_active: id === ids[1], updated_at: id === ids[2] ? undefined : old })
  await safeExecuteQuery(`UPDATE offline_clock_sessions SET sync_status = 'synced' WHERE id <> ?`, [ids[3]])
  await teamSyncService.cleanupSyncedRecords()
  const left = await executeSelectQuery<{ id: string }>(
    'SELECT id FROM offline_clock_sessions ORDER BY rowid',
  )
  expect(left.map(({ id }) => id)).toEqual(ids.slice(1))
})

test.each([
  { why: 'taken', row: { event_id: 'a', status: 'accepted' }, verdict: null },
  { why: 'a conflict without a reason', row: { event_id: 'a', status: 'conflict' }, verdict: 'needs_review' },
  { why: 'a conflict by its reason alone', row: { id: 'a', conflict_status: 'twice' }, verdict: 'twice' },
  {
    why: 'a conflict that only has an error',
    row: { id: 'a', status: 'conflict', error: 'late' },
    verdict: 'late',
  },
  { why: 'an error is no conflict', row: { event_id: 'a', status: 'error', error: 'late' }, verdict: null },
  { why: 'nobody named', row: { status: 'conflict' }, verdict: undefined },
])('readVerdicts: $why', ({ row, verdict }) => {
  // null means taken, and undefined means that the answer did not name the event; toBe keeps the
  // two apart.
  expect(readVerdicts([row]).get('a')).toBe(verdict)
})
