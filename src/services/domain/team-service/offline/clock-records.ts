import { executeSelectQuery } from '@/services/platform/database/engine'
import { getRecordById, queryRecords } from '@/services/platform/database/records'
import { deleteRow, insertRows, updateRow } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import type { SyncStatus } from '@/types/sync'
import type { ClockSession, ShiftLog, StoredClockSession } from '@/types/team'

import { log } from './diagnostics'

// What the clock writes on this device. Each row is its own outbox row: "pending" until the backend has its state. Each
// writer can take part in the caller's transaction.

/** A clock-in or clock-out as it happened. */
export interface ClockEvent {
  id: string
  clock_session_id: string
  team_member_id: string
  location_id: string | null
  action: 'clock_in' | 'clock_out'
  event_time: string
  notes: string | null
  created_at?: string
  updated_at?: string
}

type Pending<Row> = Row & { sync_status: 'pending' }

async function orLog<Result>(failure: string, write: () => Promise<Result>, context?: object) {
  try {
    return await write()
  } catch (error) {
    log('error', failure, error, context)
    throw error
  }
}

/** The backend refuses an empty text as an id or a time. */
export const emptyAsNull = <Row extends object>(row: Row): Row =>
  Object.fromEntries(Object.entries(row).map(([field, value]) => [field, value === '' ? null : value])) as Row

const within = <Result>(
  outerTx: SqliteConnection | undefined,
  write: (tx: SqliteConnection) => Promise<Result>,
) => (outerTx ? write(outerTx) : writeTransaction(write))

async function insertPending<Row extends object>(
  table: string,
  row: Row,
  outerTx?: SqliteConnection,
): Promise<Pending<Row>> {
  const pending = { ...row, sync_status: 'pending' as const }
  await within(outerTx, (tx) => insertRows(tx, table, [emptyAsNull(pending)]))
  return pending
}

async function updatePending(
  table: string,
  id: string,
  changes: object,
  outerTx?: SqliteConnection,
): Promise<void> {
  const pending = { ...changes, sync_status: 'pending', updated_at: new Date().toISOString() }
  const count = await within(outerTx, (tx) => updateRow(tx, table, id, pending))
  if (count === 0) throw new Error(`${table} has no row ${id}`)
}

async function findNewest<Row>(table: string, memberId: string, condition: string): Promise<Row | null> {
  const where = `team_member_id = ? AND ${condition}`
  const [newest] = await queryRecords<Row>(table, where, [memberId], 'clock_in_time DESC', 1)
  return newest ?? null
}

// Sessions

export const createOfflineClockSession = (
  session: ClockSession,
  outerTx?: SqliteConnection,
): Promise<Pending<ClockSession>> =>
  orLog('Failed to create offline clock session', async () => {
    const created = await insertPending('offline_clock_sessions', session, outerTx)
    log('info', 'Created offline clock session', { sessionId: session.id })
    return created
  })

export const updateOfflineClockSession = (
  sessionId: string,
  updates: Partial<
    Pick<StoredClockSession, 'clock_out_time' | 'total_hours' | 'notes' | 'is_active' | 'ends_work'>
  >,
  outerTx?: SqliteConnection,
): Promise<void> =>
  orLog('Failed to update offline clock session', async () => {
    await updatePending('offline_clock_sessions', sessionId, updates, outerTx)
    log('info', 'Updated offline clock session', { sessionId, updates })
  })

/** Notes that the member has entered the PIN in an open session again. It is sent with the session's next change. */
export async function noteSeen(sessionId: string, time: string): Promise<void> {
  const sql = `UPDATE offline_clock_sessions SET seen_at = json_insert(coalesce(seen_at, '[]'), '$[#]', ?) WHERE id = ?`
  await writeTransaction((tx) => tx.run(sql, [time, sessionId]))
}

/** When the member used this register during the session, by PINs and sales. Once in five minutes is enough. */
export async function listSeen(sessionId: string): Promise<string[]> {
  const sql = `
    SELECT min(time) AS time FROM (
      SELECT value AS time FROM offline_clock_sessions, json_each(coalesce(seen_at, '[]'))
      WHERE offline_clock_sessions.id = ?
      UNION ALL
      SELECT created_at FROM payments
      WHERE shift_log_id IN (SELECT id FROM offline_shift_logs WHERE clock_session_id = ?)
    ) GROUP BY unixepoch(time) / 300 ORDER BY time`
  // In a transaction, because that throws when it fails: an empty list would mean that the member was never here.
  const rows = await writeTransaction((tx) => tx.all<{ time: string }>(sql, [sessionId, sessionId]))
  return rows.map(({ time }) => time)
}

type StoredSession = StoredClockSession & { sync_status: SyncStatus; conflict_status: string | null }

export const getActiveOfflineClockSession = (memberId: string): Promise<StoredSession | null> =>
  findNewest('offline_clock_sessions', memberId, 'is_active = 1')

export const getOfflineClockSessionById = (id: string): Promise<StoredSession | null> =>
  getRecordById('offline_clock_sessions', id)

// Shift logs

export const createOfflineShiftLog = (
  shiftLog: ShiftLog,
  outerTx?: SqliteConnection,
): Promise<Pending<ShiftLog>> =>
  orLog('Failed to create offline shift log', async () => {
    const created = await insertPending('offline_shift_logs', shiftLog, outerTx)
    log('info', 'Created offline shift log', { shiftLogId: shiftLog.id })
    return created
  })

export const updateOfflineShiftLog = (
  shiftLogId: string,
  updates: Partial<Pick<ShiftLog, 'clock_out_time' | 'actual_hours' | 'status' | 'notes'>>,
  outerTx?: SqliteConnection,
): Promise<void> =>
  orLog('Failed to update offline shift log', async () => {
    await updatePending('offline_shift_logs', shiftLogId, updates, outerTx)
    log('info', 'Updated offline shift log', { shiftLogId, updates })
  })

export const getActiveOfflineShiftLog = (memberId: string): Promise<ShiftLog | null> =>
  findNewest('offline_shift_logs', memberId, `status = 'active'`)

// Events

export const queueClockEvent = (
  event: ClockEvent,
  outerTx?: SqliteConnection,
): Promise<Pending<ClockEvent> & { sync_attempts: number }> =>
  orLog(
    'Failed to queue clock event',
    async () => {
      const queued = { ...event, sync_status: 'pending' as const, sync_attempts: 0 }
      await within(outerTx, async (tx) => {
        await deleteRow(tx, 'offline_clock_events', event.id)
        await insertRows(tx, 'offline_clock_events', [queued])
      })
      return queued
    },
    { eventId: event.id },
  )

// All

export async function getPendingSyncCount(): Promise<number> {
  const [row] = await executeSelectQuery<{ count: number }>(
    `SELECT count(*) AS count FROM (
       SELECT sync_status FROM offline_clock_events
       UNION ALL SELECT sync_status FROM offline_clock_sessions
       UNION ALL SELECT sync_status FROM offline_shift_logs
     ) WHERE sync_status = 'pending'`,
  )
  return row?.count ?? 0
}
