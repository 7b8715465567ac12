import { isDeviceOnline } from '@/services/platform/online'
import { findSignedInUser, isRefusal } from '@/services/platform/sending'
import {
  ensureDatabaseReady,
  executeSelectQuery,
  safeExecuteQuery,
  type SyncQueueItem,
} from '@/services/platform/database/engine'
import { enqueue } from '@/services/platform/database/outbox'
import { getRecordById } from '@/services/platform/database/records'
import { insertRows, updateRow } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import { createTaskQueue } from '@/services/platform/device/task-queue'
import { updateLocalProfileDataInAuth } from '@/services/platform/offline-auth'
import { supabase } from '@/services/platform/supabase'
import type { BusinessProfile } from '@/types/profile'

import { preferFetched } from '@/services/domain/shared/backend-reads'
import { cacheRows } from '@/services/domain/shared/catalog-copies'
import { fetchIfChanged } from '@/services/domain/shared/list-sums'
import { createDefaultUnitsForUser } from '@/services/domain/pos-service/default-units'
import { messageOf } from '@/utils/errors'
import { createSingleFlight } from '@/utils/single-flight'

// The account's business: the backend has the last word, this device keeps a copy for when it is out of reach.
// Of the functions that this file offers, only `loadProfile` throws.

export type ProfileChanges = Partial<Omit<BusinessProfile, 'id' | 'created_at' | 'updated_at'>>
type StampedChanges = ProfileChanges & { updated_at: string }

/** Only `success` when the backend has the change, but this device could not save it. */
export type SavedProfile = Partial<BusinessProfile> & { success?: true }

const findCopy = (userId: string) => getRecordById<BusinessProfile>('profiles', userId)

// Changes on their way to the backend

async function changeLocally(userId: string, changes: StampedChanges): Promise<boolean> {
  try {
    await writeTransaction(async (tx) => {
      const row = { ...changes, id: userId, sync_status: 'pending' }
      const isPresent = (await updateRow(tx, 'profiles', userId, row)) > 0
      if (!isPresent) await insertRows(tx, 'profiles', [{ created_at: changes.updated_at, ...row }])
      await enqueue(tx, [{ table_name: 'profiles', record_id: userId, operation: 'update', data: changes }])
    })
    return true
  } catch (error) {
    console.error('Error updating local profile:', error)
    return false
  }
}

/** An older change must not arrive after a newer one, nor an older answer replace a newer copy. */
const inTurn = createTaskQueue()

async function sendChanges(userId: string, changes: StampedChanges): Promise<unknown> {
  const { error } = await supabase.from('profiles').upsert({ ...changes, id: userId })
  if (error) console.error('Error upserting profile in Supabase:', error)
  return error
}

/** "refused" when the backend will never take the change: then its own values count again. */
async function sendWaitingChanges(userId: string): Promise<'sent' | 'refused' | 'waiting'> {
  const waiting = await executeSelectQuery<SyncQueueItem>(
    `SELECT * FROM sync_queue
     WHERE table_name = 'profiles' AND record_id = ? AND status = 'pending' ORDER BY rowid`,
    [userId],
  )
  if (waiting.length === 0) return 'sent'
  // After an offline start the client has no session yet, and the backend would refuse the change.
  if ((await findSignedInUser()) !== userId) return 'waiting'

  const changes = Object.assign({}, ...waiting.map((item) => JSON.parse(item.data ?? '{}')))
  const error = await sendChanges(userId, changes)
  if (error && !isRefusal(error)) return 'waiting'
  const settled = JSON.stringify(waiting.map(({ id }) => id))
  if (!error) {
    await safeExecuteQuery('DELETE FROM sync_queue WHERE id IN (SELECT value FROM json_each(?))', [settled])
    return 'sent'
  }
  await safeExecuteQuery(
    `UPDATE sync_queue SET status = 'failed', last_error = ? WHERE id IN (SELECT value FROM json_each(?))`,
    [messageOf(error), settled],
  )
  return 'refused'
}

// Reading

const cacheProfileLocally = (profile: BusinessProfile) => cacheRows('profiles', [profile], 'synced')

async function readBackend(userId: string): Promise<BusinessProfile[]> {
  const { data } = await supabase.from('profiles').select('*').eq('id', userId).maybeSingle().throwOnError()
  if (data) await cacheProfileLocally(data)
  else console.log(`No valid profile data found in Supabase for userId: ${userId}. Will try local.`)
  return data ? [data] : []
}

function withoutSyncStatus(copy: (BusinessProfile & { sync_status?: string }) | null): BusinessProfile[] {
  if (!copy) return []
  const { sync_status: _, ...profile } = copy
  return [profile]
}

/** After a sign-in several screens ask at once. */
const reading = createSingleFlight<BusinessProfile[] | null>()

/** Null when the copy on this device is the better answer. */
const fetchProfile = (userId: string): Promise<BusinessProfile[] | null> =>
  reading.run(
    () =>
      inTurn(async () => {
        if ((await sendWaitingChanges(userId)) === 'waiting') return null
        const found = await fetchIfChanged({
          lists: ['profiles'],
          fetch: () => readBackend(userId),
          readCopies: async () => withoutSyncStatus(await findCopy(userId)),
        })
        return found.length > 0 ? found : null
      }),
    userId,
  )

/**
 * For the start of a register. Throws when neither the backend nor this device can tell: after null, the owner would
 * have to set up a business that exists.
 */
export async function loadProfile(userId: string): Promise<BusinessProfile | null> {
  await ensureDatabaseReady()
  const readCopies = async () => [await findCopy(userId)].filter((copy) => copy !== null)
  const [profile] = await preferFetched(fetchProfile(userId), readCopies)
  return profile ?? null
}

export async function getProfile(userId?: string | null): Promise<BusinessProfile | null> {
  if (!userId) {
    console.error('Cannot get profile: userId is required')
    return null
  }
  try {
    if (await isDeviceOnline()) return await loadProfile(userId)
    await ensureDatabaseReady()
    return await findCopy(userId)
  } catch (error) {
    console.error('Error in getProfile:', error)
    return null
  }
}

/** Exactly this name. The caller's own counts as taken, and so does any name while the backend cannot tell. */
export async function checkUsernameAvailability(username: string): Promise<boolean> {
  const { data, error } = await supabase.rpc('is_username_free', { p_username: username })
  if (error) console.error('Error checking username:', error)
  return data === true
}

// Writing

/** Null when the change could not be saved anywhere, or the backend refused it. */
export async function updateProfile(
  userId?: string | null,
  updates?: ProfileChanges | null,
): Promise<SavedProfile | null> {
  if (!userId || !updates) {
    console.error(`Cannot update profile: ${userId ? 'updates object' : 'userId'} is required`)
    return null
  }
  try {
    await ensureDatabaseReady()
    const isOnline = await isDeviceOnline()
    const changes = { ...updates, updated_at: new Date().toISOString() }
    if (!(await changeLocally(userId, changes))) {
      const isSent = isOnline && !(await inTurn(() => sendChanges(userId, changes)))
      return isSent ? { success: true } : null
    }
    if (isOnline && (await inTurn(() => sendWaitingChanges(userId))) === 'refused') {
      await fetchProfile(userId)
      return null
    }
    if (updates.business_name && !updates.username) {
      console.log('[ProfileService] New profile detected, creating default units...')
      await createUnits(userId, 'Failed to create default units')
    }
    const profile = await findCopy(userId)
    if (profile) await updateLocalProfileDataInAuth(userId, profile)
    return profile ?? { ...changes, id: userId }
  } catch (error) {
    console.error('Error in updateProfile:', error)
    return null
  }
}

const createUnits = (userId: string, failure: string) =>
  createDefaultUnitsForUser(userId).catch((error) => console.error(`[ProfileService] ${failure}:`, error))

export async function initializeNewUser(
  userId: string,
  profile: ProfileChanges,
): Promise<SavedProfile | null> {
  console.log('[ProfileService] Initializing new user:', userId)
  const saved = await updateProfile(userId, profile)
  if (saved) {
    console.log('[ProfileService] Profile created, now creating default units...')
    // Whoever loads the catalog waits for them.
    void createUnits(userId, 'Failed to create default units during initialization')
  }
  return saved
}
