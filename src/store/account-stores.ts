import { kvStorage, persistedStoreStorage } from '@/services/platform/kv-storage'

interface PersistedStore {
  persist: { getOptions: () => { name?: string } }
}

/** Names the stores with a copy on this device, even those that are not loaded in this run of the app. */
const COPIES_KEY = 'account_stores'

const listCopies = () => kvStorage.getList<string>(COPIES_KEY)

const resets: (() => unknown)[] = []

/**
 * To be called where a store with an account's data is created; `reset` empties it. A persisted store passes itself as
 * well, so that its copy is deleted even when the store is not loaded at the sign-out.
 */
export function resetAtSignOut(reset: () => unknown, persisted?: PersistedStore): void {
  resets.push(reset)
  const name = persisted?.persist.getOptions().name
  if (name && !listCopies().includes(name)) kvStorage.setJSON(COPIES_KEY, [...listCopies(), name])
}

export function resetAccountStores(): void {
  for (const reset of resets) {
    try {
      reset()
    } catch (error) {
      console.warn('[SignOut] Failed to reset a store:', error)
    }
  }
}

async function clearPersistedStoreStorage(name: string): Promise<void> {
  try {
    await persistedStoreStorage.removeItem(name)
  } catch (error) {
    console.warn('[SignOut] Failed to clear persisted store storage:', error)
  }
}

/** Call it after `resetAccountStores`, as each reset writes a new copy. */
export async function removeAccountStoreCopies(): Promise<void> {
  await Promise.all(listCopies().map(clearPersistedStoreStorage))
}
