/*
 * Exercises the database engine against a real SQLite file in a temporary folder: opening and its
 * retries, the write queue, the diagnostic log, the order of the outbox and the storing of flags.
 * Before each test a new folder is made and a new copy of the engine loaded, so that no connection
 * or ready flag carries over. Tests write through the engine's own functions and read back through
 * its queries. The console is replaced by spies, which keep the output quiet and also let tests
 * count failed attempts or act on them.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import Database from 'better-sqlite3'

/**
 * Only the type is imported here. The module itself has to be loaded inside `beforeEach`, once per
 * test.
 */
type Engine = typeof import('./engine')

let folder: string
let engine: Engine
let errors: jest.SpyInstance
let warnings: jest.SpyInstance

/**
 * Resolves even when the insert fails, with `rowsAffected` 0, so a repeated id shows up in the
 * result and not as an exception.
 */
const addLog = (id: string, options?: Parameters<Engine['safeExecuteQuery']>[2]) =>
  engine.safeExecuteQuery(
    `INSERT INTO debug_logs (id, ts, level, message) VALUES (?, '', '', '')`,
    [id],
    options,
  )
/**
 * These rows mostly have an empty `ts`, so the rowid is what shows the order of writing.
 */
const logIds = async () =>
  (await engine.executeSelectQuery<{ id: string }>('SELECT id FROM debug_logs ORDER BY rowid')).map(
    ({ id }) => id,
  )

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'engine-'))
  process.env.REGISTER_DATA_DIR = folder
  errors = jest.spyOn(console, 'error').mockImplementation(() => undefined)
  warnings = jest.spyOn(console, 'warn').mockImplementation(() => undefined)
  // The engine keeps its connection in module variables. Without a separate copy, the next test
  // would go on with the database of a folder already removed.
  jest.isolateModules(() => {
    engine = require('./engine')
  })
})

afterEach(() => {
  jest.restoreAllMocks()
  delete process.env.REGISTER_DATA_DIR
  rmSync(folder, { recursive: true, force: true })
})

describe('opening', () => {
  test('calls made at once share one open, and a ready database is not opened again', async () => {
    const flags = globalThis as { REGISTER_LOG_SQL?: boolean }
    flags.REGISTER_LOG_SQL = true
    const lines = jest.spyOn(console, 'log').mockImplementation(() => undefined)
    // The second call arrives while the first is still opening and joins it. The later one returns
    // early because the database is ready.
    expect(await Promise.all([engine.initDatabase(), engine.initDatabase()])).toEqual([true, true])
    expect(await engine.initDatabase()).toBe(true)
    expect(lines.mock.calls.filter(([line]) => line === 'Opening SQLite database...')).toHaveLength(1)
    // The flag sits on the global object, which a new copy of the engine does not reset.
    delete flags.REGISTER_LOG_SQL
  })

  test('sets journal, lock wait, flushing and references as the register needs them', async () => {
    const read = async (name: string) =>
      Object.values((await engine.executeSelectQuery(`PRAGMA ${name}`))[0]!)[0]
    expect(await read('journal_mode')).toBe('wal')
    expect(await read('busy_timeout')).toBe(5000)
    // 2 is FULL: in WAL mode each commit is flushed to disk.
    expect(await read('synchronous')).toBe(2)
    expect(await read('foreign_keys')).toBe(0)
  })

  test('a file that cannot be opened is tried three times, and again at the next call', async () => {
    // A plain file stands where a folder is needed, so any path below it fails with ENOTDIR.
    const blocked = join(folder, 'blocked')
    writeFileSync(blocked, '')
    process.env.REGISTER_DATA_DIR = join(blocked, 'data')
    jest.useFakeTimers()
    const ready = engine.ensureDatabaseReady()
    // The engine pauses after each failed attempt, the last included, for 100 ms times its number:
    // 600 ms in all.
    await jest.advanceTimersByTimeAsync(100 + 200 + 300)
    jest.useRealTimers()
    expect(await ready).toBe(false)
    expect(warnings).toHaveBeenCalledTimes(3)
    expect(engine.getDatabaseError()).toMatch('ENOTDIR')

    rmSync(blocked)
    expect(await engine.initDatabase()).toBe(true)
    expect(engine.getDatabaseError()).toBeNull()
  })
})

describe('writing', () => {
  test.each([
    { sql: `\n  insert or replace into debug_logs VALUES ('a', '', '', '', '', '', '')`, rowsAffected: 1 },
    { sql: `UPDATE debug_logs SET tag = 'x'`, rowsAffected: 2 },
    { sql: `DELETE FROM debug_logs WHERE id = 'nobody'`, rowsAffected: 0 },
    { sql: `SELECT * FROM debug_logs`, rowsAffected: 0 },
    { sql: `INSERT INTO nowhere VALUES (1)`, rowsAffected: 0 },
  ])('$sql changes $rowsAffected', async ({ sql, rowsAffected }) => {
    await addLog('a')
    await addLog('b')
    expect(await engine.safeExecuteQuery(sql)).toMatchObject({ rowsAffected })
  })

  test('runs in the order handed over, past one that fails', async () => {
    // All four are handed over before any has finished. The second 'a' breaks on the duplicate id,
    // which is no lock, so it returns 0 without a retry.
    const results = await Promise.all(['a', 'b', 'a', 'c'].map((id) => addLog(id)))
    expect(results.map(({ rowsAffected }) => rowsAffected)).toEqual([1, 1, 0, 1])
    expect(await logIds()).toEqual(['a', 'b', 'c'])
  })

  test('a failed task reports its failure and lets the next one run', async () => {
    await engine.initDatabase()
    const failing = engine.runSerializedWrite(() => Promise.reject(new Error('no')))
    const next = engine.runSerializedWrite(async () => 'done')
    await expect(failing).rejects.toThrow('no')
    expect(await next).toBe('done')
  })

  describe('while another program has locked the file', () => {
    let other: Database.Database

    beforeEach(async () => {
      await engine.initDatabase()
      // Otherwise SQLite itself would wait up to 5 seconds for the lock before reporting it.
      await engine.getDatabase()!.exec('PRAGMA busy_timeout = 0')
      other = new Database(join(folder, 'dunox_offline.db'))
      other.exec('BEGIN IMMEDIATE')
    })
    // Runs before the outer `afterEach`, so the lock is gone when the folder is removed.
    afterEach(() => other.close())

    test('a write is tried again, behind those handed over meanwhile', async () => {
      let meanwhile: Promise<unknown> | undefined
      // The engine logs a failure before it pauses. Releasing the lock at the second one lets
      // 'meanwhile' be written during the 2 ms pause, ahead of the third attempt.
      errors.mockImplementation((line: string) => {
        if (!line.includes('(attempt 2)')) return
        other.exec('ROLLBACK')
        meanwhile = addLog('meanwhile')
      })
      expect(await addLog('locked', { retryDelayMs: 1 })).toMatchObject({ rowsAffected: 1 })
      await meanwhile
      expect(await logIds()).toEqual(['meanwhile', 'locked'])
    })

    test('it gives up after the last retry', async () => {
      expect(await addLog('never', { retries: 2, retryDelayMs: 1 })).toEqual({ rowsAffected: 0 })
      // Two retries make three attempts. Each failure logs two lines, and only one of them
      // contains the attempt.
      expect(errors.mock.calls.filter(([line]) => line.includes('(attempt'))).toHaveLength(3)
    })
  })
})

describe('diagnostic log', () => {
  test('holds the newest 5,000 rows, whoever has written them', async () => {
    const ids = Array.from({ length: 5002 }, (_, index) => String(index))
    await engine.safeExecuteQuery(
      `INSERT INTO debug_logs (id, ts, level, message) SELECT value, '', '', '' FROM json_each(?)`,
      [ids],
    )
    await engine.persistDebugLog('info', 'Sync')
    // 5,002 rows and the new one make 5,003, so the oldest three go: '0', '1' and '2'.
    expect(await logIds()).toEqual([...ids.slice(3), expect.any(String)])
  })

  test('keeps details as text, errors included, and answers the newest first', async () => {
    jest.useFakeTimers({ now: new Date('2025-03-01T10:00:00Z') })
    await engine.persistDebugLog('info', 'Sync')
    jest.setSystemTime(new Date('2025-03-01T10:00:01Z'))
    // JSON cannot express this, yet the entry must still be written.
    const circular: Record<string, unknown> = {}
    circular.self = circular
    await engine.persistDebugLog('error', 'Sync', 'sync failed', { error: new Error('offline') }, circular)
    jest.useRealTimers()
    const [newest, oldest] = await engine.getDebugLogs()
    expect(newest).toMatchObject({ message: 'sync failed', data: '{"error":"Error: offline"}' })
    expect(oldest).toMatchObject({ ts: '2025-03-01T10:00:00.000Z', message: '', data: null, ctx: null })
    expect(await engine.getDebugLogs(1)).toEqual([newest])
    await engine.clearDebugLogs()
    expect(await engine.getDebugLogs()).toEqual([])
  })
})

test('pending changes come in the order queued, also within one millisecond', async () => {
  const queue = (id: string, createdAt: string, status: string) =>
    engine.safeExecuteQuery(
      `INSERT INTO sync_queue (id, table_name, record_id, operation, created_at, status)
       VALUES (?, 'customers', '1', 'update', ?, ?)`,
      [id, createdAt, status],
    )
  // Queued before 'a' in the same millisecond: sorting by id would swap the two, the rowid does
  // not.
  await queue('z', '2025-03-01T10:00:00.001Z', 'pending')
  await queue('a', '2025-03-01T10:00:00.001Z', 'pending')
  await queue('failed', '2025-03-01T10:00:00.000Z', 'failed')
  await queue('first', '2025-03-01T10:00:00.000Z', 'pending')
  expect((await engine.getPendingSyncItems()).map(({ id }) => id)).toEqual(['first', 'z', 'a'])
})

// Only true, false, 1 and 0 count as given. Anything else, even 'yes' or 2, takes the fallback.
test.each([
  [true, false, 1],
  [0, true, 0],
  ['yes', false, 0],
  ['yes', true, 1],
  [undefined, true, 1],
  [2, false, 0],
])('the flag %p with the fallback %p is stored as %p', (value, fallback, stored) => {
  expect(engine.asSqlBoolean(value, fallback)).toBe(stored)
})
