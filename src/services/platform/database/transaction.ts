import { pause } from '@/utils/time'

import type { SqliteConnection } from '../device/sqlite-driver'
import { ensureDatabaseReady, getDatabase, isLocked, runSerializedWrite } from './engine'

const lockedRetries = 5

/**
 * Runs a transaction, after all earlier local writes. Use only `tx` inside: a write through the engine would wait for
 * the task itself. The task runs again from its start while another process is using the file.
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
