import { parseJsonRecord } from '@/utils/json'

import { randomUUID } from '../../device/random'
import type { SqliteConnection } from '../../device/sqlite-driver'
import { isDiskFull } from '../damage'
import { insertRows, type Row } from '../rows'
import { listTablePages } from './pages'
import { sortIntoTables } from './tables'
import { type BrokenRecord, dropStrayLines, groupBy, takeBrokenSales, type Tables } from './whole-records'

export type { BrokenRecord }

export interface Salvage {
  /** How many unsent records were saved. */
  saved: Record<'sales' | 'tickets' | 'hours' | 'changes', number>
  broken: BrokenRecord[]
  /** The file was gone. */
  isDeleted?: boolean
}

/**
 * Tables that are not copied. Without `catalog_generations` the whole catalog is read again as soon as the backend is
 * in reach. Until then the register sells from the part that was saved.
 */
const leftBehind = ['debug_logs', 'catalog_generations']

const ledgers = ['payments', 'payment_items', 'inventory_movements']
const MONTH_MS = 31 * 24 * 60 * 60 * 1000

/** The backend has the older sales. Copying those of a year would take minutes, and more memory than there is. */
function createNeed(now: Date) {
  const monthAgo = new Date(now.getTime() - MONTH_MS).toISOString()
  const isLongSent = ({ sync_status, created_at }: Row) =>
    sync_status === 'synced' && String(created_at) < monthAgo
  return (table: string, row: Row) =>
    !leftBehind.includes(table) && !(ledgers.includes(table) && isLongSent(row))
}

/** The unsent sales of each earlier sign-out are checked by themselves. */
function takeBrokenUnsentSales(tables: Tables): BrokenRecord[] {
  const rows = (tables.get('unsent_records') ?? []).map(({ row, user_id, created_at, table_name }) => ({
    user_id,
    created_at,
    table_name,
    signOut: `${String(user_id)} ${String(created_at)}`,
    content: parseJsonRecord(row),
  }))
  const broken: BrokenRecord[] = []
  const unsent = [...groupBy(rows, 'signOut').values()].flatMap((signOut) => {
    const { user_id, created_at } = signOut[0]!
    const within: Tables = new Map(
      [...groupBy(signOut, 'table_name')].map(([name, some]) => [
        name,
        some.flatMap(({ content }): Row[] => (content ? [content] : [])),
      ]),
    )
    broken.push(...takeBrokenSales(within))
    return [...within].flatMap(([table_name, contents]) =>
      contents.map((row) => ({
        id: randomUUID(),
        user_id,
        created_at,
        table_name,
        row: JSON.stringify(row),
      })),
    )
  })
  tables.set('unsent_records', unsent)
  return broken
}

/** If the table refuses one row, the others are still written. */
async function insertReadable(tx: SqliteConnection, table: string, rows: readonly Row[]): Promise<void> {
  const insert = (some: readonly Row[]) =>
    tx.exclusive((part) => insertRows(part, table, some, 'ON CONFLICT DO NOTHING'))
  try {
    await insert(rows)
  } catch (error) {
    if (isDiskFull(error)) throw error
    for (const row of rows) {
      await insert([row]).catch((reason) => console.warn(`[Salvage] A row of ${table} is refused:`, reason))
    }
  }
}

const countWaiting = (tables: Tables, ...names: string[]) =>
  names
    .flatMap((name) => tables.get(name) ?? [])
    .filter(({ sync_status, status }) => (sync_status ?? status) === 'pending').length

/** Fills a new file with what can be read of a damaged one, in the transaction that makes its tables. */
export async function takeOver(tx: SqliteConnection, file: Uint8Array, log?: Uint8Array): Promise<Salvage> {
  const tables = sortIntoTables(listTablePages(file, log), createNeed(new Date()))
  const broken = [...takeBrokenSales(tables), ...takeBrokenUnsentSales(tables)]
  dropStrayLines(tables)
  for (const [name, rows] of tables) {
    if (rows.length > 0) await insertReadable(tx, name, rows)
  }
  const changes = (tables.get('sync_queue') ?? []).filter(
    ({ table_name }) => !['payments', 'payment_items', 'pos_variations'].includes(String(table_name)),
  )
  return {
    saved: {
      sales: countWaiting(tables, 'payments'),
      tickets: countWaiting(tables, 'saved_orders'),
      hours: countWaiting(tables, 'offline_clock_events', 'offline_clock_sessions'),
      changes: countWaiting(new Map([['changes', changes]]), 'changes'),
    },
    broken,
  }
}
