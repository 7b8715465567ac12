import { OPEN_ELSEWHERE } from './open-elsewhere'

/** Long enough for a page that is being reloaded to let go of the file. */
const claimTimeoutMs = 2000

const claims = new Map<string, Promise<void>>()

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
    const hold = () => {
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
  claiming.catch(() => claims.delete(name))
  return claiming
}
