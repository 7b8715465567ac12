import { executeSelectQuery } from '@/services/platform/database/engine'
import { writeTransaction } from '@/services/platform/database/transaction'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'

import type { KnownLine } from './find-rounds'

/** Where and since when this register prints what it receives. It stands among the lines, to be written with them. */
const START = 'start'
/** A closed ticket may come back for as long. */
const KEPT_MS = 7 * 86_400_000

export interface Start {
  locationId: string
  time: number
}

export async function readKnown(): Promise<{ start: Start; lines: KnownLine[] } | null> {
  const rows = await executeSelectQuery<{ id: string; ticket_id: string; what: string; quantity: number }>(
    'SELECT * FROM received_lines',
  )
  const start = rows.find(({ id }) => id === START)
  if (!start) return null
  return {
    start: { locationId: start.ticket_id, time: start.quantity },
    lines: rows
      .filter((row) => row !== start)
      .map(({ id, ticket_id, what, quantity }) => ({
        id,
        ticketId: ticket_id,
        what,
        quantity,
        isOpen: false,
      })),
  }
}

export async function writeKnown(tx: SqliteConnection, lines: readonly KnownLine[]): Promise<void> {
  const seenAt = new Date().toISOString()
  for (const { id, ticketId, what, quantity } of lines) {
    await tx.run(
      'INSERT OR REPLACE INTO received_lines (id, ticket_id, what, quantity, seen_at) VALUES (?, ?, ?, ?, ?)',
      [id, ticketId, what, quantity, seenAt],
    )
  }
}

export const startAnew = ({ locationId, time }: Start, lines: readonly KnownLine[]) =>
  writeTransaction(async (tx) => {
    await tx.run('DELETE FROM received_lines')
    const start = { id: START, ticketId: locationId, what: '', quantity: time, isOpen: false }
    await writeKnown(tx, [start, ...lines])
  })

/** Drops what has been gone for long, but for what is open. */
export const pruneKnown = (open: readonly KnownLine[]) =>
  writeTransaction(async (tx) => {
    await writeKnown(tx, open)
    const oldest = new Date(Date.now() - KEPT_MS).toISOString()
    await tx.run('DELETE FROM received_lines WHERE seen_at < ? AND id <> ?', [oldest, START])
  })

export const forgetKnown = () => writeTransaction((tx) => tx.run('DELETE FROM received_lines'))
