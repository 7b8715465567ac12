import { pause } from '@/utils/time'

import { OPEN_ELSEWHERE } from './open-elsewhere'
import { listFileHandles, SQLITE_FOLDER } from './origin-files.web'

/** Long enough for a page that is being reloaded to give its claim up. */
const claimTimeoutMs = 2000
/** Its worker may go on a little longer: a browser ends one that is busy by force after some seconds. */
const releaseTimeoutMs = 8000

const claims = new Map<string, Promise<void>>()
/** The one that was refused last. */
let refused = ''

/** A file that somebody has open takes no other writer. */
async function isHeld(file: FileSystemFileHandle): Promise<boolean> {
  try {
    // Writes nothing. Some browsers lack it.
    await (await file.createWritable?.())?.abort()
    return false
  } catch (error) {
    return (error as Error).name === 'NoModificationAllowedError'
  }
}

const isAnyHeld = async () =>
  (await Promise.all((await listFileHandles(SQLITE_FOLDER)).map(isHeld))).includes(true)

async function waitForFiles(): Promise<void> {
  const deadline = Date.now() + releaseTimeoutMs
  while (await isAnyHeld()) {
    if (Date.now() > deadline) throw new Error(OPEN_ELSEWHERE)
    await pause(50)
  }
}

/**
 * The browser's file system gives SQLite's files to one tab, for as long as its page lives. A second one must not even
 * ask: expo-sqlite's worker cannot be used again after a failed start, whereas a claim can be repeated once the first
 * tab is closed.
 */
export async function claimDatabase(name: string): Promise<void> {
  if (!isSecureContext)
    throw new Error('A browser stores data only for addresses with https, or on this machine')
  const made = claims.get(name)
  if (made) return made
  const claiming = new Promise<void>((resolve, reject) => {
    const hold = async () => {
      await waitForFiles()
      resolve()
      return new Promise<never>(() => undefined)
    }
    navigator.locks
      .request(`sqlite:${name}`, { signal: AbortSignal.timeout(claimTimeoutMs) }, hold)
      .catch((error: Error) =>
        reject(['TimeoutError', 'AbortError'].includes(error.name) ? new Error(OPEN_ELSEWHERE) : error),
      )
  })
  claims.set(name, claiming)
  claiming.catch(() => {
    claims.delete(name)
    refused = name
  })
  return claiming
}

/** Whether the refused claim would be granted now. Asks for the files only when no other tab can be opening them. */
export const isClaimFree = (): Promise<boolean> =>
  navigator.locks.request(
    `sqlite:${refused}`,
    { ifAvailable: true },
    async (lock) => lock !== null && !(await isAnyHeld()),
  )
