import type { SqliteConnection, SqliteDatabase, SqliteRunResult } from './sqlite-driver'
import { createTaskQueue, type TaskQueue } from './task-queue'

type SqliteValue = string | number | null

/** What a platform's own SQLite offers: one handle on a file. */
export interface SqliteHandle {
  exec(sql: string): Promise<unknown>
  isInTransaction(): Promise<boolean>
  prepare(sql: string): Promise<SqliteStatement>
  close(): Promise<void>
}

export interface SqliteStatement {
  run(values: SqliteValue[]): Promise<SqliteRunResult>
  all(values: SqliteValue[]): Promise<unknown[]>
  finalize?(): Promise<void>
}

/**
 * One handle runs one statement at a time: Android would run two at once and mix up their counts. A second handle
 * lets reads go on during a transaction. They see the state before it.
 */
export function connect(writing: SqliteHandle, reading = writing): SqliteDatabase {
  const writes = createTaskQueue()
  const writer = keepingStatements(writing)
  if (reading === writing)
    return { ...connection(writer, writes), close: () => writes(() => writing.close()) }
  const reads = createTaskQueue()
  return {
    ...connection(writer, writes, keepingStatements(reading), reads),
    // The last one to close merges the write-ahead log into the file, which only a writer may.
    close: () => writes(() => reads(() => reading.close()).finally(() => writing.close())),
  }
}

/** Opening a file again returns the same connection, so that the app never waits for its own lock. */
export function sharingConnections(open: (name: string) => Promise<SqliteDatabase>) {
  const connections = new Map<string, Promise<SqliteDatabase>>()
  return (name: string): Promise<SqliteDatabase> => {
    const shared = connections.get(name)
    if (shared) return shared
    const opening = open(name).then((database) => ({
      ...database,
      close() {
        connections.delete(name)
        return database.close()
      },
    }))
    connections.set(name, opening)
    opening.catch(() => connections.delete(name))
    return opening
  }
}

function connection(
  writer: StatementRunner,
  writes: TaskQueue,
  reader = writer,
  reads = writes,
  isTransaction = false,
): SqliteConnection {
  const all = <Row>(sql: string, values?: readonly unknown[]) =>
    reads(() => reader.use(sql, values, (statement, bound) => statement.all(bound) as Promise<Row[]>))
  return {
    exec: (sql) => writes(async () => void (await writer.exec(sql))),
    run: (sql, values) => writes(() => writer.use(sql, values, (statement, bound) => statement.run(bound))),
    all,
    first: async <Row>(sql: string, values?: readonly unknown[]) => (await all<Row>(sql, values))[0] ?? null,
    exclusive: (task) => writes(() => (isTransaction ? savepoint : transaction)(writer, task)),
  }
}

const transaction = atomically('BEGIN IMMEDIATE', 'COMMIT', 'ROLLBACK')
const savepoint = atomically('SAVEPOINT part', 'RELEASE part', 'ROLLBACK TO part; RELEASE part')

function atomically(begin: string, keep: string, undo: string) {
  return async <T>(writer: StatementRunner, task: (tx: SqliteConnection) => Promise<T>): Promise<T> => {
    const turns = createTaskQueue()
    let hasEnded = false
    const end = (sql: string) =>
      turns(() => {
        hasEnded = true
        return writer.exec(sql)
      })
    // If a task fails while some of its statements still wait, they would run after the rollback and stay.
    const steps: TaskQueue = (step) =>
      turns(async () => {
        if (hasEnded) throw new Error('This transaction has already ended')
        try {
          return await step()
        } catch (error) {
          // After some failures, such as a full disk, SQLite rolls back by itself. If the task went on, the rest
          // would be written without a transaction.
          hasEnded = !(await writer.isInTransaction())
          throw error
        }
      })
    await writer.exec(begin)
    try {
      const result = await task(connection(writer, steps, writer, steps, true))
      await end(keep)
      return result
    } catch (error) {
      await end(undo).catch((reason) => console.warn('Rollback:', reason))
      throw error
    }
  }
}

type StatementRunner = ReturnType<typeof keepingStatements>

const mostStatements = 100

/** Reuses prepared statements, so that each use takes one call to the platform, not three. */
function keepingStatements(handle: SqliteHandle) {
  const idle = new Map<string, { statement: SqliteStatement; placeholders: number }>()
  return {
    exec: (sql: string) => handle.exec(sql),
    isInTransaction: () => handle.isInTransaction(),
    async use<T>(
      sql: string,
      values: readonly unknown[] = [],
      work: (statement: SqliteStatement, bound: SqliteValue[]) => Promise<T>,
    ): Promise<T> {
      const prepared = idle.get(sql) ?? {
        statement: await handle.prepare(sql),
        placeholders: countPlaceholders(sql),
      }
      idle.delete(sql)
      let result: T
      try {
        const bound = Array.from({ length: prepared.placeholders }, (_, index) => toSqlite(values[index]))
        result = await work(prepared.statement, bound)
      } catch (error) {
        // This would report the statement's failure a second time.
        await prepared.statement.finalize?.().catch(() => undefined)
        throw error
      }
      idle.set(sql, prepared)
      const [oldest] = idle
      if (oldest && idle.size > mostStatements) {
        idle.delete(oldest[0])
        await oldest[1].statement.finalize?.()
      }
      return result
    },
  }
}

const quotedOrComment = /'[^']*'|"[^"]*"|--.*|\/\*[\s\S]*?\*\//g
const countPlaceholders = (sql: string) => sql.replace(quotedOrComment, '').split('?').length - 1

function toSqlite(value: unknown): SqliteValue {
  if (value == null) return null
  if (typeof value === 'string' || typeof value === 'number') return value
  if (typeof value === 'boolean') return value ? 1 : 0
  return JSON.stringify(value) ?? null
}
