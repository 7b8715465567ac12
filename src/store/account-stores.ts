import { kvStorage, persistedStoreStorage } from '@/services/platform/kv-storage'

interface PersistedStore {
  persist: { getOptions: () => { name?: string } }
}

/** Kept on the device: a store whose screen has not been opened since the start has a copy there all the same. */
const COPIES_KEY = 'account_stores'

const listCopies = () => kvStorage.getList<string>(COPIES_KEY)

const resets: (() => unknown)[] = []

/**
 * A store that holds an account's data says so right where it is made, and how it is emptied. A persisted one
 * hands itself in as well, so that its copy goes even when the store is not loaded at the sign-out.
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

/** After `resetAccountStores`, for a reset writes a new copy. */
export async function removeAccountStoreCopies(): Promise<void> {
  await Promise.all(listCopies().map(clearPersistedStoreStorage))
}
