import type { QueryClient } from '@tanstack/react-query'

import { tellUnrecorded } from '@/services/domain/cart/checkout-checkpoint'
import { updateCurrentUserId } from '@/services/platform/database/engine'
import { restoreUnsentRecords } from '@/services/platform/database/unsent-records'
import { clearAllOfflineDatabaseData } from '@/services/platform/database/wipe'
import { asyncStore } from '@/services/platform/device/async-store'
import {
  clearFastStoreKeys,
  clearUserScopedKeys,
  kvStorage,
  persistedStoreStorage,
} from '@/services/platform/kv-storage'
import { useAppStore } from '@/store/useAppStore'
import { useExpenseStore } from '@/store/useExpenseStore'
import { useLocationStore } from '@/store/useLocationStore'
import { usePOSDataStore } from '@/store/usePOSDataStore'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import { useTeamStore } from '@/store/useTeamStore'
import { useTicketStore } from '@/store/useTicketStore'
import { useTransactionStore } from '@/store/useTransactionStore'

interface PersistedStore {
  persist: { getOptions: () => { name?: string } }
}

export async function clearPersistedStoreStorage(store: PersistedStore): Promise<void> {
  try {
    await persistedStoreStorage.removeItem(store.persist.getOptions().name ?? '')
  } catch (error) {
    console.warn('[SignOut] Failed to clear persisted store storage:', error)
  }
}

function resetStores(): void {
  tellUnrecorded(useSplitPaymentStore.getState().results)
  useTeamStore.getState().clearTeamData()
  useLocationStore.getState().clearLocationData()
  // All of it: the recent items and the filters are the account's too, and the next change would store them again.
  useAppStore.setState(useAppStore.getInitialState(), true)
  usePOSDataStore.getState().clearDataCache()
  useTicketStore.getState().reset()
  useTransactionStore.getState().resetState()
  useSplitPaymentStore.getState().reset()
  useExpenseStore.getState().reset()
}

const persistedStores = [useTeamStore, useLocationStore, useAppStore, usePOSDataStore, useTicketStore]

/** Whose data the register holds: known also while nobody is signed in, until the wipe has succeeded. */
const OWNER_KEY = 'data_owner'

/**
 * Leaves nothing of the account on the device but its settings, and what the backend has not accepted yet: that
 * is set aside. False when the local database could not be emptied.
 */
export async function clearAllCachedDataOnSignOut(queryClient: QueryClient): Promise<boolean> {
  console.log('[SignOut] Clearing all cached data and offline database...')
  queryClient.clear()
  resetStores()
  clearUserScopedKeys()
  clearFastStoreKeys(['cached_user'])
  await Promise.all([
    ...persistedStores.map(clearPersistedStoreStorage),
    asyncStore
      .removeItem('cached_user')
      .catch((error) => console.warn('[SignOut] Failed to remove the cached user:', error)),
  ])
  if (!(await clearAllOfflineDatabaseData())) return false
  kvStorage.remove(OWNER_KEY)
  console.log('[SignOut] Cached data and offline database cleared')
  return true
}

/**
 * Makes the register ready for the owner who signs in, before anything is shown, sold or sent: nothing of another
 * account stays, and what this one had not sent is back. False when the other one's data could not be set aside.
 */
export async function takeOverRegister(userId: string, queryClient: QueryClient): Promise<boolean> {
  const previousOwner = kvStorage.getString(OWNER_KEY)
  if (previousOwner && previousOwner !== userId) {
    updateCurrentUserId(previousOwner)
    if (!(await clearAllCachedDataOnSignOut(queryClient))) return false
  }
  kvStorage.setString(OWNER_KEY, userId)
  updateCurrentUserId(userId)
  queryClient.clear()
  await restoreUnsentRecords(userId)
  return true
}
