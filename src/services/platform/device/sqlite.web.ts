import { OPEN_ELSEWHERE } from './open-elsewhere'
import { leaveWhenAsked } from './other-tab'
import { connect, sharingConnections } from './sqlite-connection'
import { openHandle } from './sqlite-expo'

/**
 * Tabs share no memory, and without it SQLite offers its write-ahead log only to a sole user: a write takes 0.3 ms
 * with one and 1.7 ms without. A private window, such as every browser test runs in, asks another process for each
 * page: kept in memory, committing a catalog of 25,000 rows takes it 6 seconds in place of 18.
 */
const settings = 'PRAGMA locking_mode = EXCLUSIVE; PRAGMA cache_size = -16000; PRAGMA temp_store = MEMORY'

/** Long enough for a page that is being reloaded to let go of the file. */
const claimTimeoutMs = 2000

export const openSqlite = sharingConnections(async (name) => {
  if (!isSecureContext)
    throw new Error('A browser stores data only for addresses with https, or on this machine')
  return asSoleTab(name, async () => {
    // Without this the browser may delete the file, unsent sales included, when its disk fills up.
    navigator.storage.persist().catch((error) => console.warn('Persistent storage was refused:', error))
    const handle = await openHandle(name)
    await handle.exec(settings)
    const connection = connect(handle)
    // It waits for its turn: what is being written at that moment is kept.
    leaveWhenAsked(() => connection.exec('SELECT 1'))
    return connection
  })
})

/**
 * The browser's file system gives SQLite's files to one tab. A second one must not even ask: expo-sqlite's worker
 * cannot be used again after a failed start, whereas a claim can be repeated once the first tab is closed.
 */
function asSoleTab<T>(name: string, open: () => Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    const openAndHold = async () => {
      resolve(await open())
      return new Promise<never>(() => undefined)
    }
    navigator.locks
      .request(`sqlite:${name}`, { signal: AbortSignal.timeout(claimTimeoutMs) }, openAndHold)
      .catch((error: Error) =>
        reject(['TimeoutError', 'AbortError'].includes(error.name) ? new Error(OPEN_ELSEWHERE) : error),
      )
  })
}
