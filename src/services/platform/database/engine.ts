import { randomUUID } from '../device/random'
import type { SqliteConnection } from '../device/sqlite-driver'
import { createTaskQueue } from '../device/task-queue'
import { inWordsForTheUser } from './damage'
import { logStatement } from './log-statement'
import { openLocalDatabase } from './open-file'
import type { SyncQueueStatus } from '@/types/sync'
import { messageOf } from '@/utils/errors'
import { createSingleFlight } from '@/utils/single-flight'
import { pause } from '@/utils/time'

export const databaseName = 'dunox_offline.db'

let database: SqliteConnection | null = null
let isReady = false
const opening = createSingleFlight<boolean>()
let openError: string | null = null
let currentUserId: string | null = null

// Opening

let tellOpened = () => {}
const opened = new Promise<void>((resolve) => (tellOpened = resolve))

/**
 * Waits until the database opens. In a second browser tab it may never open, so whatever would change the account of
 * the first tab waits for this.
 */
export const untilDatabaseOpens = async (): Promise<unknown> => (await initDatabase()) || opened

/** False when the file cannot be opened. `getDatabaseError` then says why. */
export async function initDatabase(): Promise<boolean> {
  if (isReady && database) return true
  return opening.run(openDatabase)
}

async function openDatabase(): Promise<boolean> {
  try {
    logStatement('Opening SQLite database...')
    database = await openLocalDatabase(databaseName)
    logStatement('Database opened successfully')
    isReady = true
    openError = null
    tellOpened()
    return true
  } catch (error) {
    openError = messageOf(inWordsForTheUser(error), String(error))
    console.error('Error opening database:', error)
    return false
  }
}

/** Why the last attempt to open the database failed, in words for the user. */
export const getDatabaseError = (): string | null => openError

export async function ensureDatabaseReady(): Promise<boolean> {
  if (isReady && database) return true
  for (const attempt of [1, 2, 3]) {
    logStatement(`Database initialization attempt ${attempt}...`)
    if (await initDatabase()) {
      logStatement('Database initialized successfully')
      return true
    }
    console.warn(`Database initialization attempt ${attempt} failed, retrying...`)
    await pause(100 * attempt)
  }
  return false
}

/** For the modules of this folder, after `ensureDatabaseReady`. */
export const getDatabase = (): SqliteConnection | null => database

// Writing

/**
 * Runs local writes one at a time, in their order. Inside the task use `getDatabase()`: a write through this queue or
 * `safeExecuteQuery` would wait for the task itself.
 */
export const runSerializedWrite = createTaskQueue()

export interface QueryResult {
  rowsAffected: number
  lastInsertRowId?: number
}

/** Another process is using the file. The same write may work a moment later. */
export const isLocked = (error: unknown): boolean => /database is locked/i.test(messageOf(error))

const changesRows = /^\s*(insert|update|delete)/i

/** Never throws. A statement that fails has changed no rows. */
export async function safeExecuteQuery(
  sql: string,
  parameters: readonly unknown[] = [],
  { retries = 5, retryDelayMs = 250 } = {},
): Promise<QueryResult> {
  for (let attempt = 0; ; attempt++) {
    try {
      await ensureDatabaseReady()
      const connection = database
      if (!connection) {
        console.error('Database is null, cannot execute query')
        return { rowsAffected: 0 }
      }
      logStatement(`Executing SQL: ${sql.slice(0, 100)}... (attempt ${attempt + 1}/${retries + 1})`)
      if (!changesRows.test(sql)) {
        await connection.run(sql, parameters)
        return { rowsAffected: 0 }
      }
      const result = await runSerializedWrite(() => connection.run(sql, parameters))
      logStatement('[safeExecuteQuery] runAsync result:', result)
      return { rowsAffected: result.changes, lastInsertRowId: result.lastInsertRowId }
    } catch (error) {
      console.error(`Error in safeExecuteQuery (attempt ${attempt + 1}): ${error}`)
      console.error(`Error details: ${messageOf(error)}`)
      if (!isLocked(error) || attempt >= retries) return { rowsAffected: 0 }
      await pause(retryDelayMs * (attempt + 1))
    }
  }
}

// Reading

/** Never throws. A read that fails returns no rows. */
export async function executeSelectQuery<Row = Record<string, unknown>>(
  sql: string,
  parameters: readonly unknown[] = [],
): Promise<Row[]> {
  try {
    await ensureDatabaseReady()
    if (!database) {
      console.error('Database is null, cannot execute query')
      return []
    }
    logStatement(`Executing SELECT query: ${sql.slice(0, 100)}...`)
    return await database.all<Row>(sql, parameters)
  } catch (error) {
    console.error('Error executing SQL:', error)
    return []
  }
}

export const executeSelectParamQuery = executeSelectQuery
export const queryDatabase = executeSelectQuery

export async function checkIfTableExists(name: string): Promise<boolean> {
  const tables = await executeSelectQuery(`SELECT name FROM sqlite_master WHERE type='table' AND name=?`, [
    name,
  ])
  return tables.length > 0
}

// The signed-in owner

export function updateCurrentUserId(userId?: string | null) {
  currentUserId = userId || null
}

/** The owner last set. Outside this folder use `getCurrentUserId`, which also looks at the session. */
export const getCachedUserId = (): string | null => currentUserId

// Diagnostic log

/** Callers must leave out PINs, passwords and tokens. */
export async function persistDebugLog(
  level: 'info' | 'warn' | 'error',
  tag: string,
  message?: string | null,
  data?: unknown,
  context?: unknown,
): Promise<void> {
  await safeExecuteQuery(
    'INSERT INTO debug_logs (id, ts, level, tag, message, data, ctx) VALUES (?, ?, ?, ?, ?, ?, ?)',
    [randomUUID(), new Date().toISOString(), level, tag, message ?? '', toLogText(data), toLogText(context)],
  )
}

function toLogText(value: unknown): string | null {
  if (value == null) return null
  try {
    // The JSON text of an error would be {}.
    return JSON.stringify(value, (_, part) => (part instanceof Error ? String(part) : part)) ?? null
  } catch (error) {
    return JSON.stringify(`${value} (${error})`)
  }
}

export interface DebugLogRow {
  id: string
  ts: string
  level: string
  tag: string | null
  message: string
  data: string | null
  ctx: string | null
}

/** Newest first. */
export const getDebugLogs = (limit = 200): Promise<DebugLogRow[]> =>
  executeSelectQuery(
    'SELECT id, ts, level, tag, message, data, ctx FROM debug_logs ORDER BY ts DESC LIMIT ?',
    [limit],
  )

export async function clearDebugLogs(): Promise<true> {
  await safeExecuteQuery('DELETE FROM debug_logs')
  return true
}

// Outbox

/** A local change that waits to be sent. `data` is the JSON text of the changed fields. */
export interface SyncQueueItem {
  id: string
  table_name: string
  record_id: string
  operation: string
  data: string | null
  created_at: string
  status: SyncQueueStatus
  retry_count: number
  last_error: string | null
  last_attempt_at: string | null
  /** For an edit of a variation, its place among the stock movements. Otherwise 0. */
  sequence: number
  /** The JSON text of the row before the change, if it was noted. */
  base: string | null
}

/** All, or those of some tables. Oldest first. */
export const getPendingSyncItems = (tables?: readonly string[]): Promise<SyncQueueItem[]> =>
  executeSelectQuery(
    `SELECT * FROM sync_queue
     WHERE status = 'pending' ${tables ? 'AND table_name IN (SELECT value FROM json_each(?))' : ''}
     ORDER BY created_at ASC, rowid ASC`,
    tables && [JSON.stringify(tables)],
  )

// Values

export function asSqlBoolean(value: unknown, fallback = false): 0 | 1 {
  if (value === true || value === 1) return 1
  if (value === false || value === 0) return 0
  return fallback ? 1 : 0
}
