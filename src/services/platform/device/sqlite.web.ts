import { leaveWhenAsked } from './other-tab'
import { connect, sharingConnections } from './sqlite-connection'
import { claimDatabase } from './sole-tab.web'
import { openHandle } from './sqlite-expo'
import { isStorageCleared } from './sqlite-files.web'

/**
 * Tabs share no memory, and without it SQLite offers its write-ahead log only to a sole user: a write takes 0.3 ms
 * with one and 1.7 ms without. A private window, such as every browser test runs in, asks another process for each
 * page: kept in memory, committing a catalog of 25,000 rows takes it 6 seconds in place of 18.
 */
const settings = 'PRAGMA locking_mode = EXCLUSIVE; PRAGMA cache_size = -16000; PRAGMA temp_store = MEMORY'

let hasOpened = false

export const openSqlite = sharingConnections(async (name) => {
  await claimDatabase(name)
  if (hasOpened && (await isStorageCleared())) {
    // Only a new page gets new files.
    location.reload()
    return new Promise<never>(() => undefined)
  }
  hasOpened = true
  // Without this the browser may delete the file, unsent sales included, when its disk fills up.
  navigator.storage.persist().catch((error) => console.warn('Persistent storage was refused:', error))
  const connection = connect(await openHandle(name))
  try {
    await connection.exec(settings)
  } catch (error) {
    // A damaged file shows here. Left open, the next open would get the same handle.
    await connection.close()
    throw error
  }
  // The statement waits for its turn: what is being written at that moment is kept.
  leaveWhenAsked(() => connection.exec('SELECT 1'))
  return connection
})
