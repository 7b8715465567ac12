import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import Database from 'better-sqlite3'

import { connect, sharingConnections, type SqliteHandle } from './sqlite-connection'
import type { SqliteDatabase } from './sqlite-driver'

/** Files live in `REGISTER_DATA_DIR`, or for this process only. */
export const openSqlite = async (name: string): Promise<SqliteDatabase> =>
  openFile(join(sqliteFolder(), name))

const openFile = sharingConnections(async (path) => connect(openHandle(path)))

export function openHandle(path: string): SqliteHandle {
  const database = new Database(path)
  database.pragma('foreign_keys = OFF') // better-sqlite3 alone begins with references enforced
  return {
    exec: async (sql) => asOwnError(() => database.exec(sql)),
    isInTransaction: async () => database.inTransaction,
    close: async () => void database.close(),
    prepare: async (sql) => {
      const statement = asOwnError(() => database.prepare<unknown[]>(sql))
      // better-sqlite3 throws when `run` is used for a statement with rows, or `all` for one without.
      return {
        run: async (values) =>
          asOwnError(() => {
            if (statement.reader) {
              statement.all(values)
              return { changes: 0, lastInsertRowId: 0 }
            }
            const { changes, lastInsertRowid } = statement.run(values)
            return { changes, lastInsertRowId: Number(lastInsertRowid) }
          }),
        all: async (values) =>
          asOwnError(() => {
            if (statement.reader) return statement.all(values)
            statement.run(values)
            return []
          }),
      }
    },
  }
}

/** better-sqlite3 throws the `Error` class of the first test file that loaded it. Later ones do not recognise it. */
function asOwnError<T>(step: () => T): T {
  try {
    return step()
  } catch (error) {
    const { message, code } = error as { message: string; code?: string }
    throw Object.assign(new Error(message, { cause: error }), { code })
  }
}

let ownFolder: string | undefined

export function sqliteFolder(): string {
  const chosen = process.env.REGISTER_DATA_DIR
  if (chosen) {
    mkdirSync(chosen, { recursive: true })
    return chosen
  }
  if (!ownFolder) {
    const created = mkdtempSync(join(tmpdir(), 'register-'))
    process.on('exit', () => rmSync(created, { recursive: true, force: true }))
    ownFolder = created
  }
  return ownFolder
}
