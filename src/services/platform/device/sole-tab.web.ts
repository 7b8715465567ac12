import { pause } from '@/utils/time'

import { OPEN_ELSEWHERE } from './open-elsewhere'
import { listFileHandles, SQLITE_FOLDER } from './origin-files.web'

/** A page that is being reloaded gives up its claim within this time. */
const claimTimeoutMs = 2000
/** Its database may stay open a little longer, until the browser ends a busy worker by force. */
const releaseTimeoutMs = 8000

const claims = new Map<string, Promise<void>>()
/** The database whose claim was refused last. */
let refused = ''

/** An open file takes no other writer. */
async function isOpen(file: FileSystemFileHandle): Promise<boolean> {
  try {
    // This writes nothing. Some browsers lack it.
    await (await file.createWritable?.())?.abort()
    return false
  } catch (error) {
    return (error as Error).name === 'NoModificationAllowedError'
  }
}

const isAnyOpen = async () =>
  (await Promise.all((await listFileHandles(SQLITE_FOLDER)).map(isOpen))).includes(true)

async function waitForFiles(): Promise<void> {
  const deadline = Date.now() + releaseTimeoutMs
  while (await isAnyOpen()) {
    if (Date.now() > deadline) throw new Error(OPEN_ELSEWHERE)
    await pause(50)
  }
}

/**
 * The browser gives SQLite's files to one tab, until its page ends. A second tab must not even try to open them:
 * expo-sqlite cannot be used again after a failed start. So it claims the register first, which it can repeat once
 * the first tab is closed.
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

/** Whether the refused claim would succeed now. Looks at the files only when no other tab can be opening them. */
export const isClaimFree = (): Promise<boolean> =>
  navigator.locks.request(
    `sqlite:${refused}`,
    { ifAvailable: true },
    async (lock) => lock !== null && !(await isAnyOpen()),
  )
