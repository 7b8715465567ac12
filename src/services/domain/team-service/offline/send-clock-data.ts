/*
 * Reads pending rows from the local tables, sends them to the backend and marks what has arrived.
 * Events go up to 25 in one call, and the answer decides for each; sessions and shift logs go row
 * by row through sendRows. The two ways touch: an event in conflict takes its session out of the
 * sending, and a session that arrives settles its waiting events. A row that fails stays pending
 * for the next run.
 */
import { queryRecords } from '@/services/platform/database/records'
import { updateRow } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import { supabase } from '@/services/platform/supabase'
import type { ShiftLog, StoredClockSession } from '@/types/team'
import { isTrue } from '@/utils/is-true'

import { sendInOrder } from '@/services/platform/sending'
import { type ClockEvent, emptyAsNull, listSeen } from './clock-records'
import { log } from './diagnostics'

// Sends the clock's pending rows to the backend. Each function gives the number of rows that it has taken.

// Events

const eventsPerCall = 25

interface Verdict {
  event_id?: string | null
  id?: string | null
  status?: string | null
  conflict_status?: string | null
  error?: string | null
}

/** For each event id: why the event is in conflict, or null when the backend has taken it. */
export const readVerdicts = (answer: readonly Verdict[]): Map<string, string | null> =>
  new Map(
    answer.flatMap(({ event_id, id, status, conflict_status, error }) => {
      const eventId = event_id || id
      const isConflict = status === 'conflict' || Boolean(conflict_status)
      // A reason wins over the error, and needs_review stands in when there is neither: a conflict
      // with only the error 'late' gives 'late'. Entries without an id are dropped.
      return eventId ? [[eventId, isConflict ? conflict_status || error || 'needs_review' : null]] : []
    }),
  )

const toBackendEvent = ({ id, clock_session_id, team_member_id, location_id, ...event }: ClockEvent) => {
  const { action, event_time, notes } = event
  const ids = { event_id: id, clock_session_id, team_member_id, location_id }
  return emptyAsNull({ ...ids, action, event_time, notes })
}

/**
 * The events stay pending, so the next run takes them again. A missing count is taken as 0 and
 * becomes 1.
 */
const noteFailure = (events: readonly ClockEvent[], message: string) =>
  writeTransaction((tx) =>
    tx.run(
      `UPDATE offline_clock_events
       SET sync_attempts = coalesce(sync_attempts, 0) + 1, last_sync_error = ?, updated_at = ?
       WHERE id IN (SELECT value FROM json_each(?))`,
      [message, new Date().toISOString(), JSON.stringify(events.map(({ id }) => id))],
    ),
  )

/** A conflict is final, for the event and for its session. */
async function settleEvent(tx: SqliteConnection, event: ClockEvent, conflict: string | null): Promise<void> {
  const now = new Date().toISOString()
  const outcome = {
    ...(conflict
      ? { sync_status: 'conflict', conflict_status: conflict }
      : { sync_status: 'synced', last_sync_error: null }),
    server_synced_at: now,
    updated_at: now,
  }
  await updateRow(tx, 'offline_clock_events', event.id, outcome)
  // The session gets the same conflict_status, and sendClockSessions passes over rows that have
  // one.
  if (conflict) await updateRow(tx, 'offline_clock_sessions', event.clock_session_id, outcome)
}

export async function sendClockEvents(): Promise<number> {
  // The oldest come first, so of 30 events the five latest wait for the next call.
  const events = await queryRecords<ClockEvent>(
    'offline_clock_events',
    `sync_status = 'pending'`,
    [],
    'event_time, created_at',
    eventsPerCall,
  )
  if (events.length === 0) return 0
  const { data, error } = await supabase.rpc('sync_clock_events', { p_events: events.map(toBackendEvent) })
  if (error) {
    log('warn', 'Clock event RPC sync failed', error)
    await noteFailure(events, error.message || 'Unable to sync clock events')
    return 0
  }
  const answer = Array.isArray(data) ? data : []
  // An answer with no entries and no error counts as taken for the whole batch. Otherwise an event
  // that the answer does not name is left pending.
  const verdicts = answer.length > 0 ? readVerdicts(answer) : new Map(events.map(({ id }) => [id, null]))
  const settled = events.filter(({ id }) => verdicts.has(id))
  await writeTransaction(async (tx) => {
    for (const event of settled) await settleEvent(tx, event, verdicts.get(event.id) ?? null)
  })
  // Events in conflict are settled but not counted: 25 settled with two conflicts give 23.
  return settled.filter(({ id }) => !verdicts.get(id)).length
}

// Sessions and shift logs

interface Kind<Stored> {
  table: string
  condition: string
  name: string
  send: (row: Stored) => PromiseLike<{ error: unknown }>
  contextOf: (row: Stored) => object
  /**
   * Runs in the transaction that marks the row, and only if the row was marked.
   */
  afterwards?: (tx: SqliteConnection, row: Stored, now: string) => Promise<unknown>
}

async function sendRows<Stored extends { id: string; updated_at?: string }>(kind: Kind<Stored>) {
  const { table, name } = kind
  const rows = await queryRecords<Stored>(table, kind.condition)
  if (rows.length === 0) return 0
  log('info', `Syncing ${rows.length} pending ${name}s`)
  const count = await sendInOrder(
    rows,
    async (row) => {
      const { error } = await kind.send(row)
      // The client reports a refusal in its result. Thrown here, it leaves the row pending and is
      // logged, and the next row has its turn.
      if (error) throw error
      const now = new Date().toISOString()
      // The row is marked only if updated_at is still the one that was read. IS, unlike =, also
      // matches when both are NULL.
      await writeTransaction(async (tx) => {
        // A clock-out may have been written while the clock-in was on its way: it has still to be sent.
        const { changes } = await tx.run(
          `UPDATE ${table} SET sync_status = 'synced', updated_at = ? WHERE id = ? AND updated_at IS ?`,
          [now, row.id, row.updated_at],
        )
        // If the row has changed since, its events stay pending too, as what was sent may not
        // cover them.
        if (changes > 0) await kind.afterwards?.(tx, row, now)
      })
    },
    async (row, error) => log('warn', `Failed to sync ${name}`, error, kind.contextOf(row)),
  )
  log('info', `Synced ${count} ${name}s`)
  return count
}

export const sendClockSessions = (): Promise<number> =>
  sendRows<StoredClockSession>({
    table: 'offline_clock_sessions',
    condition: `sync_status = 'pending' AND coalesce(conflict_status, '') = ''`,
    name: 'clock session',
    // The upsert goes by id, so sending a session again, as with its clock-out, overwrites the row
    // and adds no second one. SQLite has no boolean type of its own, hence isTrue.
    send: async (session) =>
      supabase.from('clock_sessions').upsert({
        id: session.id,
        team_member_id: session.team_member_id,
        clock_in_time: session.clock_in_time,
        clock_out_time: session.clock_out_time,
        total_hours: session.total_hours,
        location_id: session.location_id,
        notes: session.notes,
        is_active: isTrue(session.is_active),
        ends_work: isTrue(session.ends_work),
        seen_at: await listSeen(session.id),
      }),
    contextOf: ({ id }) => ({ sessionId: id }),
    // The session tells all that its events would: they need not be sent any more.
    afterwards: (tx, { id }, now) =>
      tx.run(
        `UPDATE offline_clock_events
         SET sync_status = 'synced', last_sync_error = NULL, server_synced_at = ?, updated_at = ?
         WHERE clock_session_id = ? AND sync_status = 'pending'`,
        [now, now, id],
      ),
  })

/**
 * There is no check for a conflict: the shift log of a session in conflict is still sent. It has
 * no events to settle, so it needs no afterwards.
 */
export const sendShiftLogs = (): Promise<number> =>
  sendRows<ShiftLog>({
    table: 'offline_shift_logs',
    condition: `sync_status = 'pending'`,
    name: 'shift log',
    send: (shiftLog) =>
      supabase.from('shift_logs').upsert({
        id: shiftLog.id,
        shift_id: shiftLog.shift_id,
        team_member_id: shiftLog.team_member_id,
        clock_session_id: shiftLog.clock_session_id,
        location_id: shiftLog.location_id,
        clock_in_time: shiftLog.clock_in_time,
        clock_out_time: shiftLog.clock_out_time,
        scheduled_start: shiftLog.scheduled_start,
        scheduled_end: shiftLog.scheduled_end,
        actual_hours: shiftLog.actual_hours,
        status: shiftLog.status,
        notes: shiftLog.notes,
      }),
    contextOf: ({ id }) => ({ shiftLogId: id }),
  })
