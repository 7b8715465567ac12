import type { QueryClient } from '@tanstack/react-query'
import { z } from 'zod'

import { recordUnfinishedSplits } from '@/services/domain/payments/unfinished-split'
import { changePrintingAccount } from '@/services/domain/printing/waiting-jobs'
import { updateCurrentUserId } from '@/services/platform/database/engine'
import { restoreUnsentRecords } from '@/services/platform/database/unsent-records'
import { clearAllOfflineDatabaseData, findCatalogOwner } from '@/services/platform/database/wipe'
import { asyncStore } from '@/services/platform/device/async-store'
import { clearFastStoreKeys, clearUserScopedKeys, kvStorage } from '@/services/platform/kv-storage'
import { clearAuthDataFromSQLite } from '@/services/platform/offline-auth'
import { removeAccountStoreCopies, resetAccountStores } from '@/store/account-stores'
import { giveUpSplits } from '@/store/useSplitPaymentStore'

/** The account whose data is on this device. It outlasts the sign-out until that data is wiped. */
const OWNER_KEY = 'data_owner'

/**
 * Removes the account's data from the device. Its settings stay, and unsent records are set aside. False when the local
 * database could not be emptied.
 */
export async function clearAllCachedDataOnSignOut(queryClient: QueryClient): Promise<boolean> {
  console.log('[SignOut] Clearing all cached data and offline database...')
  queryClient.clear()
  const owners = giveUpSplits()
  // Before the wipe, which sets unsent records aside.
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
  // The wipe may have failed, or the user been cached again just after it: the next start would sign them in.
  await clearAuthDataFromSQLite().catch((error) => console.warn('[SignOut] The cached user stays:', error))
  if (!isEmptied) return false
  kvStorage.remove(OWNER_KEY)
  console.log('[SignOut] Cached data and offline database cleared')
  return true
}

/** Ignores a damaged id: unsent records would be set aside for nobody. */
export async function findPreviousOwner(): Promise<string | null> {
  const { data: ownerId } = z.guid().safeParse(kvStorage.getString(OWNER_KEY))
  return ownerId ?? findCatalogOwner()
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
