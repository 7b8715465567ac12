/*
 * Compares recording 100 offline sales through the register with writing the same rows straight
 * into a second database. A trial round records the sales once, and the rows it leaves in the
 * register's tables are read back and split into one share per sale. The baseline then writes
 * those shares and the stock of the sold variations. Both sides start every timed part from
 * emptied tables.
 */
import { storeOfflinePayment } from '@/services/domain/payments/offline-payment-store'
import { commitCatalogSnapshot } from '@/services/platform/database/catalog-commit'
import { executeSelectQuery, safeExecuteQuery } from '@/services/platform/database/engine'
import type { Row } from '@/services/platform/database/rows'
import type { ItemVariation } from '@/types/catalog'

import { aBigSnapshot } from '../test/catalog'
import { aPayment } from '../test/sales'
import { bareInsert, openBareDatabase } from './database'
import { measure } from './measure'

const salesPerRound = 100
const tables = ['payments', 'payment_items', 'inventory_movements', 'sync_queue', 'debug_logs']

/**
 * One piece of each variation is sold, so a line's total is its price.
 */
const aSale = (sold: ItemVariation[]) => ({
  payment: aPayment(),
  lines: sold.map(({ id, item_id, name, price }) => ({
    item_id,
    variation_id: id,
    name,
    price,
    quantity: 1,
    totalPrice: price,
    track_stock: true,
  })),
})

/** The register tells the console about every sold variation: that is not what is measured. */
async function quietly(work: () => Promise<void>) {
  // The console comes back even when a sale fails. Otherwise the result could not be printed
  // either.
  const { log } = console
  console.log = () => undefined
  await work().finally(() => (console.log = log))
}

export async function measureOfflineSale() {
  const bare = await openBareDatabase()
  const snapshot = aBigSnapshot()
  await commitCatalogSnapshot(snapshot)
  const variations = snapshot.items.flatMap((item) => item.variations ?? [])
  // The baseline updates the stock of these rows by their id. Without them its updates would find
  // nothing and cost too little.
  const insertVariation = bareInsert(bare, 'pos_variations', ['id', 'item_id', 'name', 'price'])
  bare.transaction(() => {
    for (const { id, item_id, name, price } of variations) insertVariation.run(id, item_id, name, price)
  })()
  // Sale 0 takes variations 0 to 9 and sale 99 takes 990 to 999, so no two sales of a round share
  // one.
  const sales = Array.from({ length: salesPerRound }, (_, n) => aSale(variations.slice(n * 10, n * 10 + 10)))
  const record = () =>
    quietly(async () => {
      for (const { payment, lines } of sales) await storeOfflinePayment(payment, lines)
    })

  // One round shows which rows the sales leave behind. The baseline writes the same ones.
  await record()
  const rowsOf = new Map<string, Row[]>()
  for (const table of tables) rowsOf.set(table, await executeSelectQuery(`SELECT * FROM ${table}`))
  // The columns are taken from the first row of each table, so the trial round must leave at least
  // one row in every table listed above.
  const inserts = new Map(
    tables.map((table) => [table, bareInsert(bare, table, Object.keys(rowsOf.get(table)![0]!))]),
  )
  const written = sales.map((_, n) =>
    tables.map((table) => {
      const rows = rowsOf.get(table)!
      // With 1,000 rows in a table a share is 10, and sale 3 gets rows 30 to 39.
      const share = rows.length / salesPerRound
      return { insert: inserts.get(table)!, rows: rows.slice(n * share, (n + 1) * share).map(Object.values) }
    }),
  )
  const setStock = bare.prepare('UPDATE pos_variations SET stock_quantity = ?, updated_at = ? WHERE id = ?')
  // Each call is a transaction of its own, so a round of the baseline pays for 100 commits.
  const writeBare = bare.transaction((sale: (typeof written)[number], sold: ItemVariation[]) => {
    for (const { insert, rows } of sale) for (const row of rows) insert.run(row)
    for (const { id, updated_at } of sold) setStock.run(0, updated_at, id)
  })

  await measure({
    name: `Record ${salesPerRound} offline sales of 10 lines`,
    async prepare() {
      // Every round records the same payments again, so those of the round before have to go
      // first.
      for (const table of tables) {
        bare.exec(`DELETE FROM ${table}`)
        await safeExecuteQuery(`DELETE FROM ${table}`)
      }
      // The same variations are sold in every round. Filling them up to 10 keeps the rounds from
      // using up the stock.
      await safeExecuteQuery('UPDATE pos_variations SET stock_quantity = 10 WHERE stock_quantity < 10')
    },
    work: record,
    baseline: {
      name: 'the same rows written bare',
      work: () => written.forEach((sale, n) => writeBare(sale, variations.slice(n * 10, n * 10 + 10))),
    },
    aim: 3,
  })
  bare.close()
}
