import type { SqliteConnection, SqliteDatabase } from '../device/sqlite-driver'
import { inWordsForTheUser } from './damage'

const mostFiles = 3

/**
 * A connection that outlives its file. When a file turns out to be lost while the register runs, `replace` puts another
 * in its place, and what has failed is done again there: nobody who holds the connection has to know.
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
      // The disk may be full: the next statement tries again.
      if (current === used) current = null
      throw error
    })
    try {
      return await work(database)
    } catch (error) {
      if (files === mostFiles) throw error
      const mustReplace = current === used && (await isLost(error))
      // Of several that meet the damage, the first replaces the file.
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
