import { openDatabaseAsync, type SQLiteOpenOptions } from 'expo-sqlite'

import type { SqliteHandle } from './sqlite-connection'

export async function openHandle(name: string, options?: SQLiteOpenOptions): Promise<SqliteHandle> {
  const database = await openDatabaseAsync(name, options)
  return {
    exec: (sql) => database.execAsync(sql),
    isInTransaction: () => database.isInTransactionAsync(),
    close: () => database.closeAsync(),
    prepare: async (sql) => {
      const statement = await database.prepareAsync(sql)
      return {
        async run(values) {
          const result = await statement.executeAsync(values)
          // The transaction stays open until the last row is read.
          await result.getAllAsync()
          return { changes: result.changes, lastInsertRowId: result.lastInsertRowId }
        },
        all: async (values) => (await statement.executeAsync(values)).getAllAsync(),
        finalize: () => statement.finalizeAsync(),
      }
    },
  }
}
