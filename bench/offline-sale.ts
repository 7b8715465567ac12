import { randomUUID } from 'node:crypto'

import { commitCatalogSnapshot } from '@/services/platform/database/catalog-commit'
import { insertPayment } from '@/services/platform/database/offline-payments'
import { enqueue, insertWithOutbox } from '@/services/platform/database/outbox'
import { insertRows } from '@/services/platform/database/rows'
import { decrementStock } from '@/services/platform/database/stock'
import { writeTransaction } from '@/services/platform/database/transaction'
import type { ItemVariation } from '@/types/catalog'

import { aBigSnapshot } from '../test/catalog'
import { aPayment, aPaymentItem, aSaleMovement } from '../test/sales'
import { type BareDatabase, bareInsert, openBareDatabase } from './database'
import { measure } from './measure'

const salesPerRound = 100

interface Sale {
  payment: ReturnType<typeof aPayment>
  lines: ReturnType<typeof aPaymentItem>[]
  movements: ReturnType<typeof aSaleMovement>[]
}

const aSale = (sold: ItemVariation[]): Sale => ({
  payment: aPayment(),
  lines: sold.map(({ id, item_id }) => aPaymentItem({ variation_id: id, item_id })),
  movements: sold.map(({ id }) => aSaleMovement({ variation_id: id })),
})

const recordSale = ({ payment, lines, movements }: Sale) =>
  writeTransaction(async (tx) => {
    const id = await insertPayment(tx, payment)
    const data = { ...payment, id }
    await enqueue(tx, [{ table_name: 'payments', record_id: id, operation: 'insert', data }])
    await insertWithOutbox(
      tx,
      'payment_items',
      lines.map((line) => ({ ...line, payment_id: String(id) })),
    )
    const demands = lines.map((line) => ({ variationId: line.variation_id, quantity: line.quantity }))
    await decrementStock(tx, demands, { allowOutOfStockSale: true })
    await insertRows(tx, 'inventory_movements', movements)
  })

/** The rows that `recordSale` leaves behind, made beforehand. */
function bareRows({ payment, lines, movements }: Sale): [table: string, rows: object[]][] {
  const queued = (table_name: string, record_id: string, operation: string, data: object) => ({
    id: randomUUID(),
    table_name,
    record_id,
    operation,
    data: JSON.stringify(data),
    created_at: payment.created_at,
    status: 'pending',
  })
  return [
    ['payments', [payment]],
    ['payment_items', lines],
    ['inventory_movements', movements],
    [
      'sync_queue',
      [
        queued('payments', '1', 'insert', payment),
        ...lines.map((line) => queued('payment_items', line.id, 'insert', line)),
        ...lines.map(({ variation_id: id }) =>
          queued('pos_variations', id, 'update', { id, stock_quantity: 0, updated_at: payment.updated_at }),
        ),
      ],
    ],
  ]
}

function bareWriter(bare: BareDatabase) {
  const inserts = new Map(
    bareRows({ payment: aPayment(), lines: [aPaymentItem()], movements: [aSaleMovement()] }).map(
      ([table, [row]]) => [table, bareInsert(bare, table, Object.keys(row!))],
    ),
  )
  const setStock = bare.prepare('UPDATE pos_variations SET stock_quantity = ?, updated_at = ? WHERE id = ?')
  return bare.transaction((tables: [string, object[]][], sale: Sale) => {
    for (const [table, rows] of tables) {
      for (const row of rows) inserts.get(table)!.run(Object.values(row))
    }
    for (const line of sale.lines) setStock.run(0, sale.payment.updated_at, line.variation_id)
  })
}

export async function measureOfflineSale() {
  const bare = await openBareDatabase()
  const snapshot = aBigSnapshot()
  await commitCatalogSnapshot(snapshot)
  const variations = snapshot.items.flatMap((item) => item.variations ?? [])
  const insertVariation = bareInsert(bare, 'pos_variations', ['id', 'item_id', 'name', 'price'])
  bare.transaction(() => {
    for (const { id, item_id, name, price } of variations) insertVariation.run(id, item_id, name, price)
  })()

  let sales: Sale[] = []
  let rows: ReturnType<typeof bareRows>[] = []
  const writeBare = bareWriter(bare)
  await measure({
    name: `Record ${salesPerRound} offline sales of 10 lines`,
    prepare() {
      sales = Array.from({ length: salesPerRound }, (_, n) => aSale(variations.slice(n * 10, n * 10 + 10)))
      rows = sales.map(bareRows)
    },
    work: async () => {
      for (const sale of sales) await recordSale(sale)
    },
    baseline: {
      name: 'the same rows written bare',
      work: () => sales.forEach((sale, index) => writeBare(rows[index]!, sale)),
    },
    aim: 3,
  })
  bare.close()
}
