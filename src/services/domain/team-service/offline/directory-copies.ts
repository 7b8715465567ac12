import { safeExecuteQuery } from '@/services/platform/database/engine'
import { queryRecords } from '@/services/platform/database/records'
import { insertRows } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import type { Json } from '@/types/database'
import type { JobRole, Shift } from '@/types/team'
import { isTrue } from '@/utils/is-true'
import { parseJsonRecord } from '@/utils/json'

import { log } from './diagnostics'

// Roles and shifts on this device: copies of the backend's rows, never changed here

/** Only logs a failure: whoever reads the list has it all the same. */
export async function cacheList(
  what: string,
  list: readonly object[],
  write: () => Promise<void>,
): Promise<void> {
  try {
    await write()
    log('info', `Cached ${list.length} ${what} offline`)
  } catch (error) {
    console.warn(`[TeamSyncService] Failed to cache ${what}:`, error)
    log('error', `Failed to cache ${what}`, error)
  }
}

export async function replaceCopies(
  tx: SqliteConnection,
  table: string,
  copies: readonly { id: string }[],
): Promise<void> {
  const ids = JSON.stringify(copies.map(({ id }) => id))
  await tx.run(`DELETE FROM ${table} WHERE id IN (SELECT value FROM json_each(?))`, [ids])
  await insertRows(tx, table, copies)
}

/** Expects a complete list: what is not in it was deleted on the backend. */
export const dropOtherCopies = (table: string, listed: readonly { id: string }[]): Promise<unknown> =>
  safeExecuteQuery(`DELETE FROM ${table} WHERE id NOT IN (SELECT value FROM json_each(?))`, [
    JSON.stringify(listed.map(({ id }) => id)),
  ])

/** An unreadable text counts as no rights, so that the other rows can still be read. */
export const readPermissions = (text: unknown): Json => (parseJsonRecord(text) ?? {}) as Json

// Roles

type StoredJobRole = JobRole & { sync_status: string }

export const cacheJobRoles = (roles: readonly JobRole[]): Promise<void> =>
  cacheList('job roles', roles, () => writeTransaction((tx) => replaceCopies(tx, 'offline_job_roles', roles)))

export async function replaceJobRoles(all: readonly JobRole[]): Promise<void> {
  await cacheJobRoles(all)
  await dropOtherCopies('offline_job_roles', all)
}

export async function getCachedJobRoles(): Promise<JobRole[]> {
  const rows = await queryRecords<StoredJobRole>(
    'offline_job_roles',
    '',
    [],
    'is_system DESC, level DESC, name',
  )
  return rows.map(({ sync_status: _, ...role }) => ({
    ...role,
    is_system: isTrue(role.is_system),
    permissions: readPermissions(role.permissions),
  }))
}

// Shifts

type StoredShift = Omit<Shift, 'user_id'> & { sync_status: string }

export const cacheShifts = (shifts: readonly Shift[]): Promise<void> =>
  cacheList('shifts', shifts, () => {
    const copies = shifts.map((shift) => ({
      ...shift,
      business_owner_id: shift.business_owner_id || shift.user_id,
    }))
    return writeTransaction((tx) => replaceCopies(tx, 'offline_shifts', copies))
  })

export async function replaceShifts(all: readonly Shift[]): Promise<void> {
  await cacheShifts(all)
  await dropOtherCopies('offline_shifts', all)
}

export async function getCachedShifts(locationId?: string | null): Promise<Shift[]> {
  const rows = await queryRecords<StoredShift>('offline_shifts', 'is_active = 1', [], 'name')
  return rows
    .filter((shift) => !locationId || !shift.location_id || shift.location_id === locationId)
    .map(({ sync_status: _, ...shift }) => ({
      ...shift,
      is_overnight: isTrue(shift.is_overnight),
      is_active: true,
    }))
}
