/*
 * Renews the device's copies of the backend's staff list and deletes clock data that was sent long
 * ago. The renewal reads each list to its end before it hands it on, because replacing the staff
 * also drops the copies of everybody absent from the list: a part of it would delete the rest.
 */
import { subDays } from 'date-fns/subDays'

import { getCurrentUserId } from '@/services/platform/database/records'
import { writeTransaction } from '@/services/platform/database/transaction'
import { readAllPages } from '@/services/platform/paged-read'
import { supabase } from '@/services/platform/supabase'

import { log, warnOnFailure } from './diagnostics'
import { replaceJobRoles, replaceShifts } from './directory-copies'
import { replaceTeamMembers } from './member-copies'

/** Renews the copies of roles, staff and shifts. Returns the number of rows. */
export async function pullDirectory(ownerId: string): Promise<number> {
  const owned = { business_owner_id: ownerId }
  async function pull<Row>(
    makeQuery: Parameters<typeof readAllPages<Row>>[0],
    cache: (rows: Row[]) => Promise<void>,
  ) {
    // With no data the old copies stay as they are and the list counts as 0.
    const { data } = await readAllPages(makeQuery)
    // If another account has signed in meanwhile, its copies must not get this one's staff.
    if (!data || (await getCurrentUserId()) !== ownerId) return 0
    await cache(data)
    return data.length
  }
  // Staff rows come without their role, which is looked up by id on reading, so the roles go
  // first.
  const roles = await pull(
    () => supabase.from('job_roles').select('*').match(owned).order('level', { ascending: false }),
    replaceJobRoles,
  )
  const members = await pull(() => supabase.from('team_members').select('*').match(owned), replaceTeamMembers)
  const shifts = await pull(
    () => supabase.from('pos_shifts').select('*').match({ user_id: ownerId, is_active: true }),
    replaceShifts,
  )
  return roles + members + shifts
}

/** Deletes what the backend has long had. */
export const cleanupSyncedRecords = (days = 30): Promise<void> =>
  warnOnFailure('Failed to clean up synced records', undefined, async () => {
    // Sending renews updated_at, so the days run from then. Rows that are pending or in conflict
    // stay at any age, and so do an open session and an active shift log.
    const isOld = `sync_status = 'synced' AND updated_at < ?`
    await writeTransaction(async (tx) => {
      const values = [subDays(new Date(), days).toISOString()]
      await tx.run(`DELETE FROM offline_clock_sessions WHERE ${isOld} AND is_active = 0`, values)
      await tx.run(`DELETE FROM offline_shift_logs WHERE ${isOld} AND status <> 'active'`, values)
    })
    log('info', `Cleaned up synced records older than ${days} days`)
  })
