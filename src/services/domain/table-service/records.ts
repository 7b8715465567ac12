import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { resolveValidLocationIdForUser } from '@/services/domain/location-service/valid-location'
import { preferFetched, readAll, requireUserId } from '@/services/domain/shared/backend-reads'
import { cacheRows } from '@/services/domain/shared/catalog-copies'
import { toCondition, toFilters } from '@/services/domain/shared/scope'
import { queryRecords } from '@/services/platform/database/records'
import { writeTransaction } from '@/services/platform/database/transaction'
import { mayDeviceBeOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import type { Floor, Table } from '@/types/table'
import { logFailure } from '@/utils/errors'
import { compareNames } from '@/utils/names'

// What floors and tables have in common: read from the backend, else from their copies here; written online only

interface Records {
  floors: Floor
  tables: Table
}

type Kind = keyof Records

const ORDER = 'sort_order, name'

interface ListFilter {
  includeInactive: boolean
  /** The current location when left out. */
  locationId?: string | null
  floorId?: string | null
  /** False where the copies on this device will do, true where nobody waits: it may then take as long as it needs. */
  isOnline?: boolean
}

/** A failure is only logged. */
const cacheRecords = <K extends Kind>(kind: K, rows: readonly Records[K][]) =>
  cacheRows(`pos_${kind}`, rows, 'synced')

/** For copies here after the backend has accepted a change. A failure is only logged. */
export const changeCopies = (sql: string, id: string): Promise<unknown> =>
  writeTransaction((tx) => tx.run(sql, [id])).catch((error) =>
    console.warn('[Tables] A change could not be noted on this device:', error),
  )

/** Table 2 stands before table 10. */
const inOrder = <Row extends Floor | Table>(rows: Row[]): Row[] =>
  rows.sort((a, b) => (a.sort_order ?? 0) - (b.sort_order ?? 0) || compareNames(a.name, b.name))

export const listRecords = <K extends Kind>(
  kind: K,
  { includeInactive, locationId, floorId, isOnline }: ListFilter,
) =>
  logFailure(`Error fetching ${kind}:`, async (): Promise<Records[K][]> => {
    const table: `pos_${Kind}` = `pos_${kind}`
    const scope = {
      userId: await requireUserId(),
      includeInactive,
      locationId: locationId || getCurrentLocationId(),
    }

    async function readCopies() {
      const { where, values } = toCondition(scope)
      const rows = floorId
        ? await queryRecords<Records[K]>(table, `${where} AND floor_id = ?`, [...values, floorId], ORDER)
        : await queryRecords<Records[K]>(table, where, values, ORDER)
      return inOrder(rows.map((row) => ({ ...row, is_active: Boolean(row.is_active) })))
    }

    async function fetchRows() {
      const filters = { ...toFilters(scope), ...(floorId && { floor_id: floorId }) }
      const rows = (await readAll(() =>
        supabase.from(table).select('*').match(filters).order('sort_order').order('name'),
      )) as Records[K][]
      await cacheRecords(kind, rows)
      return inOrder(rows)
    }

    if (isOnline) return fetchRows()
    if (isOnline === false || !(await mayDeviceBeOnline())) return readCopies()
    return preferFetched(fetchRows(), readCopies)
  })

/** The owner and the location of a new row. */
export async function findNewRowScope() {
  const user_id = await requireUserId()
  return { user_id, location_id: await resolveValidLocationIdForUser(user_id), is_active: true }
}

/** The row that the backend answers to a write, copied to this device. */
export async function cacheWritten<K extends Kind>(
  kind: K,
  writing: PromiseLike<{ data: Records[K] | null; error: Error | null }>,
): Promise<Records[K]> {
  const { data, error } = await writing
  if (!data) throw error
  await cacheRecords(kind, [data])
  return data
}

export const stamped = <Changes extends object>(changes: Changes) => ({
  ...changes,
  updated_at: new Date().toISOString(),
})
