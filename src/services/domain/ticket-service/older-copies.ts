import { insertRows, updateRow } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import type { TicketBundle, TicketStructureOp } from '@/types/ticket'
import { parseJsonList, parseJsonRecord } from '@/utils/json'

import { changedFieldsOf, hasWaitingChange, logTicketChange } from './change-log'
import { findPendingCopy } from './copies'
import { outbox } from './local-tables'
import { findCachedBundle, isOpenOlderCopy } from './read-cache'

// What an earlier version has done to tickets, before there was a log, is told as changes like any other. Sent whole, a
// ticket would take away what others have ordered since; the read cache has it as it was before.

async function logAsChange(tx: SqliteConnection, { ticket, items }: TicketBundle, time: string) {
  const before = await findCachedBundle(tx, ticket.id)
  const fields = { id: ticket.id, ...changedFieldsOf(before?.ticket, ticket) }
  const change = { ticket: fields, loaded: before?.items ?? [], items }
  await logTicketChange(tx, 'save', [ticket.id], change, time)
}

/** The backend cannot merge or split what it has never seen: it hears first how the tickets were. */
async function logBeforeOlderOps(tx: SqliteConnection) {
  const ops = await tx.all<TicketStructureOp>(
    "SELECT * FROM pending_ticket_structure_ops WHERE sync_status = 'pending' ORDER BY rowid",
  )
  const read = ops.map((op) => ({ op, change: parseJsonRecord(op.payload) ?? {} }))
  if (!read.some(({ change }) => change.useRpcReplay === false)) return
  const told = new Set<unknown>()
  for (const { op, change } of read) {
    const { useRpcReplay, ...payload } = change
    const before = useRpcReplay === false ? [payload.targetBefore, payload.sourceBefore] : []
    // Written anew, for they are sent in the order of their rows.
    await tx.run('DELETE FROM pending_ticket_structure_ops WHERE id = ?', [op.id])
    for (const bundle of before as (TicketBundle | undefined)[]) {
      if (bundle?.ticket.sync_status === 'pending' && !told.has(bundle.ticket.id))
        await logAsChange(tx, bundle, op.created_at)
    }
    await insertRows(tx, 'pending_ticket_structure_ops', [{ ...op, payload: JSON.stringify(payload) }])
    for (const id of parseJsonList(op.ticket_ids)) told.add(id)
  }
}

export const logOlderCopies = (): Promise<void> =>
  writeTransaction(async (tx) => {
    await logBeforeOlderOps(tx)
    const copies = await tx.all<{ id: string }>(`SELECT id FROM saved_orders WHERE ${isOpenOlderCopy}`)
    for (const { id } of copies) {
      const copy = await findPendingCopy(tx, id)
      if (!copy || !(await findCachedBundle(tx, id)) || (await hasWaitingChange(tx, id))) continue
      await logAsChange(tx, copy, copy.ticket.updated_at)
      await updateRow(tx, outbox.tickets, id, { is_logged: 1 })
    }
  })
