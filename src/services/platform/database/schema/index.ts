import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import { isDamage } from '@/services/platform/database/damage'
import { logStatement } from '@/services/platform/database/log-statement'
import { catalogMetadataTables, catalogTables } from './catalog'
import { followCatalogWrites } from './catalog-triggers'
import { expenseTables } from './expenses'
import { printingTables } from './printing'
import { logTables, salesTables } from './sales'
import { completeTable, readColumns, type Table } from './table'
import { teamTables } from './team'
import { cachedTicketTables, ticketActionTables, ticketTables } from './tickets'

const alone = (table: Table) => ({ tables: [table], failure: `Error creating ${table.name} table:` })

const singleTables = [...salesTables, ...catalogTables, ...logTables, ...ticketTables, ...expenseTables]

const steps = [
  ...singleTables.map(alone),
  { tables: catalogMetadataTables, failure: 'Error creating catalog generation metadata:' },
  { tables: cachedTicketTables, failure: 'Error creating cached ticket tables:' },
  { tables: ticketActionTables, failure: 'Error creating ticket action policy tables:' },
  { tables: teamTables, failure: 'Error creating offline team tables:' },
  { tables: printingTables, failure: 'Error creating printing tables:' },
]

export const allTables: readonly Table[] = steps.flatMap(({ tables }) => tables)

/**
 * Adds what the file lacks. There is no version number, so this can run any number of times. If one step fails, the
 * others still run, and the next start tries again.
 */
export const createTables = (
  database: SqliteConnection,
  /** Called in the same transaction when the file had no tables. */
  fillNewFile?: (tx: SqliteConnection) => Promise<void>,
): Promise<void> =>
  // Forty small transactions would delay the first start by seconds.
  database.exclusive(async (tx) => {
    const present = await readColumns(tx)
    await completeSchema(tx, present)
    if (present.size === 0) await fillNewFile?.(tx)
  })

async function completeSchema(database: SqliteConnection, present: Map<string, Set<string>>) {
  for (const { tables, failure } of steps) {
    try {
      for (const table of tables) await completeTable(database, table, present.get(table.name))
    } catch (error) {
      if (isDamage(error)) throw error
      console.error(failure, error)
    }
  }
  try {
    await followCatalogWrites(database)
  } catch (error) {
    console.error('Error following the writes to the catalog:', error)
  }
  try {
    await database.exec(fillTicketCodes)
  } catch (error) {
    if (isDamage(error)) throw error
    console.warn('Error ensuring ticket_code column on saved_orders:', error)
  }
  logStatement('All table creation attempts completed')
}

/** Three characters of the location and three of the ticket: 7C10A9, or LOC0A9 without a location. */
const fillTicketCodes = `
  UPDATE saved_orders
  SET ticket_code = UPPER(
    SUBSTR(REPLACE(COALESCE(NULLIF(location_id, ''), 'LOC'), '-', ''), 1, 3) || SUBSTR(REPLACE(id, '-', ''), 1, 3)
  )
  WHERE ticket_code IS NULL`
