import { cacheRows } from '@/services/domain/shared/catalog-copies'
import { executeSelectQuery, safeExecuteQuery } from '@/services/platform/database/engine'
import type { SyncStatus } from '@/types/sync'

/** Which rows of a table a list shows. */
export interface CatalogScope {
  userId?: string
  /** Active rows alone, unless it is true. */
  includeInactive?: boolean
  /** Without one, rows of every location. */
  locationId?: string | null
}

/** The scope as filters of a backend read, or of the rows that are embedded as `embed`. */
export function toFilters(scope: CatalogScope, embed?: string): Record<string, string | boolean> {
  const filters = {
    ...(scope.userId && { user_id: scope.userId }),
    ...(!scope.includeInactive && { is_active: true }),
    ...(scope.locationId && { location_id: scope.locationId }),
  }
  if (!embed) return filters
  return Object.fromEntries(Object.entries(filters).map(([column, value]) => [`${embed}.${column}`, value]))
}

/** Which copies on this device are meant. */
export interface Condition {
  where: string
  values: unknown[]
}

export const amongIds = (column: string, ids: readonly string[]): Condition => ({
  where: `${column} IN (SELECT value FROM json_each(?))`,
  values: [JSON.stringify(ids)],
})

export function toCondition(scope: CatalogScope): Condition {
  const filters = Object.entries(toFilters(scope))
  return {
    where: filters.map(([column]) => `${column} = ?`).join(' AND ') || 'true',
    values: filters.map(([, value]) => (value === true ? 1 : value)),
  }
}

/** How many copies in the scope name each value of the column. */
export async function countCopies(table: string, column: string, scope: CatalogScope) {
  const { where, values } = toCondition(scope)
  const counts = await executeSelectQuery<{ value: string; count: number }>(
    `SELECT ${column} AS value, count(*) AS count FROM ${table} WHERE ${where} GROUP BY ${column}`,
    values,
  )
  return new Map(counts.map(({ value, count }) => [value, count]))
}

/**
 * Replaces the copies that meet the condition by the backend's rows. An old tax or option would still be charged
 * offline. False when it failed.
 */
export async function replaceCopies(
  table: string,
  rows: readonly { id: string }[],
  { where, values }: Condition,
  syncStatus?: SyncStatus,
): Promise<boolean> {
  if (!(await cacheRows(table, rows, syncStatus))) return false
  await safeExecuteQuery(
    `DELETE FROM ${table} WHERE ${where} AND id NOT IN (SELECT value FROM json_each(?))`,
    [...values, JSON.stringify(rows.map(({ id }) => id))],
  )
  return true
}
