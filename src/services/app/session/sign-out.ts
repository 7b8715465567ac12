import type { QueryClient } from '@tanstack/react-query'
import { z } from 'zod'

import { recordUnfinishedSplits } from '@/services/domain/payments/unfinished-split'
import { changePrintingAccount } from '@/services/domain/printing/kept-jobs'
import { updateCurrentUserId } from '@/services/platform/database/engine'
import { restoreUnsentRecords } from '@/services/platform/database/unsent-records'
import { clearAllOfflineDatabaseData, findCatalogOwner } from '@/services/platform/database/wipe'
import { asyncStore } from '@/services/platform/device/async-store'
import { clearFastStoreKeys, clearUserScopedKeys, kvStorage } from '@/services/platform/kv-storage'
import { clearAuthDataFromSQLite } from '@/services/platform/offline-auth'
import { removeAccountStoreCopies, resetAccountStores } from '@/store/account-stores'
import { giveUpSplits } from '@/store/useSplitPaymentStore'

/** Whose data the register holds: known also while nobody is signed in, until the wipe has succeeded. */
const OWNER_KEY = 'data_owner'

/**
 * Leaves nothing of the account on the device but its settings, and what the backend has not accepted yet: that
 * is set aside. False when the local database could not be emptied.
 */
export async function clearAllCachedDataOnSignOut(queryClient: QueryClient): Promise<boolean> {
  console.log('[SignOut] Clearing all cached data and offline database...')
  queryClient.clear()
  const owners = giveUpSplits()
  // Before the wipe, which sets aside what is not sent yet.
  const recording = Promise.all(owners.map(recordUnfinishedSplits))
  resetAccountStores()
  clearUserScopedKeys()
  clearFastStoreKeys(['cached_user'])
  await Promise.all([
    removeAccountStoreCopies(),
    asyncStore
      .removeItem('cached_user')
      .catch((error) => console.warn('[SignOut] Failed to remove the cached user:', error)),
  ])
  await recording
  const isEmptied = await clearAllOfflineDatabaseData()
  // Left by a wipe that failed, or stored just behind it, the cached user would be signed in at the next start.
  await clearAuthDataFromSQLite().catch((error) => console.warn('[SignOut] The cached user stays:', error))
  if (!isEmptied) return false
  kvStorage.remove(OWNER_KEY)
  console.log('[SignOut] Cached data and offline database cleared')
  return true
}

/** Under a damaged id, what is not sent yet would be set aside for nobody. */
export async function findPreviousOwner(): Promise<string | null> {
  const { data: kept } = z.guid().safeParse(kvStorage.getString(OWNER_KEY))
  return kept ?? findCatalogOwner()
}

/**
 * Makes the register ready for the owner who signs in, before anything is shown, sold or sent: nothing of another
 * account stays, and what this one had not sent is back. False when the other one's data could not be set aside.
 */
export async function takeOverRegister(userId: string, queryClient: QueryClient): Promise<boolean> {
  const previousOwner = await findPreviousOwner()
  if (previousOwner && previousOwner !== userId) {
    updateCurrentUserId(previousOwner)
    if (!(await clearAllCachedDataOnSignOut(queryClient))) return false
  }
  kvStorage.setString(OWNER_KEY, userId)
  updateCurrentUserId(userId)
  queryClient.clear()
  await restoreUnsentRecords(userId)
  await changePrintingAccount(userId)
  return true
}
