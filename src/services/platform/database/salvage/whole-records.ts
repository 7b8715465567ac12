import { parseJsonRecord } from '@/utils/json'

import type { Row } from '../rows'

export type Tables = Map<string, Row[]>

/** A record of which only a part was found. Null is what got lost. */
export interface BrokenRecord {
  name: string | null
  amount: number | null
  made_at: string | null
}

const byId = (rows: readonly Row[]) => new Map(rows.map((row) => [String(row.id), row]))

export function groupBy<Some extends Row>(rows: readonly Some[], field: string): Map<string, Some[]> {
  const groups = new Map<string, Some[]>()
  for (const row of rows) {
    const group = groups.get(String(row[field]))
    if (group) group.push(row)
    else groups.set(String(row[field]), [row])
  }
  return groups
}

const sumOf = (lines: readonly Row[]) => lines.reduce((sum, line) => sum + Number(line.total_price), 0)

/** The rows from the table and the outbox. The table's are newer. */
function joinWithOutbox(tables: Tables, name: string): Row[] {
  const queued = (tables.get('sync_queue') ?? []).flatMap(({ table_name, operation, data, status }) => {
    const made = table_name === name && operation === 'insert' && parseJsonRecord(data)
    return made ? [{ ...made, ...(status === 'complete' && { sync_status: 'synced' }) }] : []
  })
  return [...byId([...queued, ...(tables.get(name) ?? [])]).values()]
}

/**
 * Puts each sale together from its tables and the outbox, as either may have lost a part. A sale that still lacks
 * lines would show a wrong amount. So it is removed and reported, unless the backend already has it.
 */
export function takeBrokenSales(tables: Tables): BrokenRecord[] {
  const payments = joinWithOutbox(tables, 'payments')
  const lines = groupBy(joinWithOutbox(tables, 'payment_items'), 'payment_id')
  const linesOf = ({ id }: Row) => lines.get(String(id)) ?? []
  const isWhole = (payment: Row) =>
    payment.sync_status === 'synced' ||
    payment.line_count == null || // from before lines were counted
    payment.line_count === linesOf(payment).length
  const whole = byId(payments.filter(isWhole))

  tables.set('payments', [...whole.values()])
  tables.set('payment_items', [...whole.values()].flatMap(linesOf))
  const queue = tables.get('sync_queue') ?? []
  const lineIds = byId(tables.get('payment_items')!)
  const wholeRecords = { payments: whole, payment_items: lineIds }
  tables.set(
    'sync_queue',
    queue.filter(({ table_name, record_id }) => {
      const records = wholeRecords[table_name as keyof typeof wholeRecords]
      return !records || records.has(String(record_id))
    }),
  )

  const found = byId(payments)
  const headless = [...lines].filter(([id, [line]]) => !found.has(id) && line!.sync_status !== 'synced')
  return [
    ...payments
      .filter((payment) => !isWhole(payment))
      .map(({ reference, amount, created_at }) => ({ name: reference, amount, made_at: created_at })),
    ...headless.map(([, sold]) => ({ name: null, amount: sumOf(sold), made_at: sold[0]!.created_at })),
  ] as BrokenRecord[]
}

/**
 * Removes lines without a ticket. A ticket's missing lines are on the backend, or in a change that waits to be sent.
 */
export function dropStrayLines(tables: Tables): void {
  const tickets = new Set(tables.get('saved_orders')?.map(({ id }) => id))
  const lines = tables.get('saved_order_items') ?? []
  tables.set(
    'saved_order_items',
    lines.filter(({ saved_order_id }) => tickets.has(saved_order_id)),
  )
}
