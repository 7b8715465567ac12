import { pause } from '@/utils/time'

import type { SqliteConnection } from '../device/sqlite-driver'
import { ensureDatabaseReady, getDatabase, isLocked, runSerializedWrite } from './engine'

const lockedRetries = 5

/**
 * Writes several statements as one unit, in its turn among all local writes: all of them are kept or none.
 * Inside the task use only `tx`; a write handed to the engine there would wait for the task that waits for it.
 * While another process holds the file, the task is run again from its start.
 */
export async function writeTransaction<T>(task: (tx: SqliteConnection) => Promise<T>): Promise<T> {
  await ensureDatabaseReady()
  for (let attempt = 1; ; attempt++) {
    try {
      return await runSerializedWrite(async () => {
        const database = getDatabase()
        if (!database) throw new Error('The local database is not available')
        return database.exclusive(task)
      })
    } catch (error) {
      if (attempt > lockedRetries || !isLocked(error)) throw error
      await pause(250 * attempt)
    }
  }
}
