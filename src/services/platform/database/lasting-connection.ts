import type { SqliteConnection, SqliteDatabase } from '../device/sqlite-driver'
import { inWordsForTheUser } from './damage'

const mostFiles = 3

/**
 * A connection that goes on when its file is damaged or deleted while the register runs. `replace` opens a new file,
 * and the failed statement runs again there. Callers notice nothing.
 */
export function createLastingConnection(
  first: SqliteDatabase,
  open: () => Promise<SqliteDatabase>,
  isLost: (error: unknown) => Promise<boolean>,
  replace: (damaged: SqliteDatabase) => Promise<SqliteDatabase>,
): SqliteConnection {
  let current: Promise<SqliteDatabase> | null = Promise.resolve(first)

  async function attempt<T>(work: (database: SqliteDatabase) => Promise<T>, files = 1): Promise<T> {
    const used = (current ??= open())
    const database = await used.catch((error) => {
      // The next statement tries to open it again.
      if (current === used) current = null
      throw error
    })
    try {
      return await work(database)
    } catch (error) {
      if (files === mostFiles) throw error
      const mustReplace = current === used && (await isLost(error))
      // Several statements may fail at once. Only the first replaces the file.
      if (mustReplace && current === used) {
        console.error('[Database] The file is lost:', error)
        current = replace(database)
      }
      if (current === used) throw error
      return attempt(work, files + 1)
    }
  }

  async function answer<T>(work: (database: SqliteDatabase) => Promise<T>): Promise<T> {
    try {
      return await attempt(work)
    } catch (error) {
      throw inWordsForTheUser(error)
    }
  }

  return {
    exec: (sql) => answer((database) => database.exec(sql)),
    run: (sql, values) => answer((database) => database.run(sql, values)),
    all: (sql, values) => answer((database) => database.all(sql, values)),
    first: (sql, values) => answer((database) => database.first(sql, values)),
    exclusive: (task) => answer((database) => database.exclusive(task)),
  }
}
