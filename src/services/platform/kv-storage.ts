import { parseJsonList, parseJsonRecord } from '@/utils/json'

import { asyncStore } from './device/async-store'
import { openFastStore, type FastStore } from './device/fast-store'

function createMemoryStore(): FastStore {
  const values = new Map<string, string>()
  return {
    getString: (key) => values.get(key),
    set: (key, value) => void values.set(key, value),
    remove: (key) => void values.delete(key),
    getAllKeys: () => [...values.keys()],
  }
}

/**
 * On a full disk a tap must not fail because a value cannot be saved. The value then lasts as long as the app runs,
 * and `set` returns false, for the few callers whose value must outlast the app.
 */
function keepingWhatIsRefused(store: FastStore) {
  const refused = createMemoryStore()
  return {
    getString: (key: string) => refused.getString(key) ?? store.getString(key),
    set(key: string, value: string): boolean {
      try {
        store.set(key, value)
        refused.remove(key)
        return true
      } catch (error) {
        console.warn(`"${key}" is in memory only:`, error)
        refused.set(key, value)
        return false
      }
    },
    remove(key: string) {
      refused.remove(key)
      store.remove(key)
    },
    getAllKeys: () => [...new Set([...store.getAllKeys(), ...refused.getAllKeys()])],
  }
}

function openStore(): FastStore {
  try {
    return openFastStore('zolva-fast-state')
  } catch (error) {
    console.warn('The fast store is unavailable; the in-memory fallback is in use:', error)
    return createMemoryStore()
  }
}

export const fastStorage = keepingWhatIsRefused(openStore())

export const kvStorage = {
  getString: (key: string) => fastStorage.getString(key),
  setString: (key: string, value: string) => fastStorage.set(key, value),
  /** Null when there is no value, or none that is JSON. The type is not checked. */
  getJSON<T>(key: string): T | null {
    try {
      return JSON.parse(fastStorage.getString(key) ?? 'null') as T | null
    } catch {
      return null
    }
  },
  // A damaged text may still be valid JSON of another kind. These two answer a record or null, and always a list.
  getRecord: <T>(key: string) => parseJsonRecord(fastStorage.getString(key)) as T | null,
  getList: <T>(key: string) => parseJsonList(fastStorage.getString(key)) as T[],
  setJSON: (key: string, value: unknown) => fastStorage.set(key, JSON.stringify(value)),
  remove: (key: string) => fastStorage.remove(key),
}

/** The key of a value that belongs to one user at one location. */
export const scopedStorageKey = (key: string, userId?: string | null, locationId?: string | null): string =>
  `user:${userId || 'anonymous'}:${locationId || 'global'}:${key}`

/** Removes the scoped keys of one user, or of every user. */
export function clearUserScopedKeys(userId?: string): void {
  const prefix = userId ? `user:${userId}:` : 'user:'
  for (const key of fastStorage.getAllKeys()) {
    if (key.startsWith(prefix)) fastStorage.remove(key)
  }
}

const markerOf = (key: string) => `migrated:${key}`

export function clearFastStoreKeys(keys: string[]): void {
  for (const key of keys) {
    fastStorage.remove(key)
    fastStorage.remove(markerOf(key))
  }
}

/** Earlier versions stored everything in the asynchronous store. */
async function copyFromOlderStore(key: string): Promise<string | undefined> {
  const older = await asyncStore.getItem(key)
  // A newer value may have been written during this read.
  if (older !== null && fastStorage.getString(key) === undefined) fastStorage.set(key, older)
  return fastStorage.getString(key)
}

export async function migrateLegacyStorageKeys(keys: string[]): Promise<void> {
  for (const key of keys) {
    if (fastStorage.getString(key) !== undefined || fastStorage.getString(markerOf(key)) === '1') continue
    await copyFromOlderStore(key)
    fastStorage.set(markerOf(key), '1')
  }
}

/** Some stores save at every key press. Each older copy needs to be removed only once. */
const goneOlderCopies = new Set<string>()

async function removeOlderCopy(name: string): Promise<void> {
  try {
    await asyncStore.removeItem(name)
    goneOlderCopies.add(name)
  } catch (error) {
    console.warn(`Older copy of "${name}" stays:`, error)
  }
}

/** For the app's stores (`src/store`) that outlast a restart. */
export const persistedStoreStorage = {
  async getItem(name: string): Promise<string | null> {
    const value = fastStorage.getString(name)
    if (value !== undefined) return value
    const copied = await copyFromOlderStore(name)
    if (copied === undefined) return null
    fastStorage.set(markerOf(name), '1')
    return copied
  },

  async setItem(name: string, value: string): Promise<void> {
    fastStorage.set(name, value)
    if (!goneOlderCopies.has(name)) await removeOlderCopy(name)
  },

  async removeItem(name: string): Promise<void> {
    clearFastStoreKeys([name])
    await removeOlderCopy(name)
  },
}
