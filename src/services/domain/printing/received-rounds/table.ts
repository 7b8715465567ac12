import { executeSelectQuery } from '@/services/platform/database/engine'
import { writeTransaction } from '@/services/platform/database/transaction'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import type { TicketLine } from '@/types/ticket'
import { parseJsonRecord } from '@/utils/json'

import type { KnownLine } from './find-rounds'

/** Stands among the lines, to be written with them. */
const START = 'start'
/** A closed ticket may come back for as long, and this register to a location. */
const KEPT_MS = 7 * 86_400_000

/** Since when this register prints what it receives, by location. */
export type Starts = Map<string, number>

const startLine = (locationId: string, time: number): KnownLine => ({
  id: `${START} ${locationId}`,
  ticketId: locationId,
  what: START,
  quantity: time,
  isOpen: false,
})

interface LineRow {
  id: string
  ticket_id: string
  what: string
  quantity: number
  is_open: number
  line: string | null
}

export async function readKnown(): Promise<{ starts: Starts; lines: KnownLine[] }> {
  const rows = await executeSelectQuery<LineRow>('SELECT * FROM received_lines')
  const isStart = ({ id }: { id: string }) => id.startsWith(START)
  return {
    starts: new Map(rows.filter(isStart).map(({ ticket_id, quantity }) => [ticket_id, quantity])),
    lines: rows
      .filter((row) => !isStart(row))
      .map(({ id, ticket_id, what, quantity, is_open, line }) => ({
        id,
        ticketId: ticket_id,
        what,
        quantity,
        isOpen: is_open === 1,
        line: (parseJsonRecord(line) as TicketLine | null) ?? undefined,
      })),
  }
}

export async function writeKnown(tx: SqliteConnection, lines: readonly KnownLine[]): Promise<void> {
  const seenAt = new Date().toISOString()
  for (const { id, ticketId, what, quantity, isOpen, line } of lines) {
    await tx.run(
      `INSERT OR REPLACE INTO received_lines (id, ticket_id, what, quantity, seen_at, is_open, line)
       VALUES (?, ?, ?, ?, ?, ?, ?)`,
      [id, ticketId, what, quantity, seenAt, isOpen ? 1 : 0, line ? JSON.stringify(line) : null],
    )
  }
}

/** Leaves their quantities alone: those of a round are written when its print is kept. */
export const writeClosed = (lines: readonly KnownLine[]) =>
  writeTransaction((tx) =>
    tx.run('UPDATE received_lines SET is_open = 0 WHERE id IN (SELECT value FROM json_each(?))', [
      JSON.stringify(lines.map(({ id }) => id)),
    ]),
  )

export const writeStart = (locationId: string, time: number, lines: readonly KnownLine[]) =>
  writeTransaction((tx) => writeKnown(tx, [startLine(locationId, time), ...lines]))

/** Drops what has been gone for long, but for what is open here. A location's start goes before its open lines do. */
export const pruneKnown = (locationId: string, time: number, open: readonly KnownLine[]) =>
  writeTransaction(async (tx) => {
    await writeKnown(tx, [startLine(locationId, time), ...open])
    const oldest = new Date(Date.now() - KEPT_MS).toISOString()
    await tx.run('DELETE FROM received_lines WHERE seen_at < ?', [oldest])
  })

export const forgetKnown = () => writeTransaction((tx) => tx.run('DELETE FROM received_lines'))
