import { leaveWhenAsked } from './other-tab'
import { connect, sharingConnections } from './sqlite-connection'
import { claimDatabase } from './sole-tab.web'
import { openHandle } from './sqlite-expo'
import { isStorageCleared } from './sqlite-files.web'

/**
 * With a single user of the file SQLite can use its write-ahead log in a browser: a write takes 0.3 ms, and 1.7 ms
 * without it. The page cache helps private windows, in which the browser tests run: committing a catalog of 25,000
 * rows takes 6 seconds in place of 18.
 */
const settings = 'PRAGMA locking_mode = EXCLUSIVE; PRAGMA cache_size = -16000; PRAGMA temp_store = MEMORY'

let hasOpened = false

export const openSqlite = sharingConnections(async (name) => {
  await claimDatabase(name)
  if (hasOpened && (await isStorageCleared())) {
    // Only a reloaded page gets new files.
    location.reload()
    return new Promise<never>(() => undefined)
  }
  hasOpened = true
  // Otherwise the browser may delete the file, with sales that are not sent, when the disk fills up.
  navigator.storage.persist().catch((error) => console.warn('Persistent storage was refused:', error))
  const connection = connect(await openHandle(name))
  try {
    await connection.exec(settings)
  } catch (error) {
    // A damaged file fails here. If it stayed open, the next open would get the same handle.
    await connection.close()
    throw error
  }
  // The statement waits until everything before it is written.
  leaveWhenAsked(() => connection.exec('SELECT 1'))
  return connection
})
