import {
  changesBeingSent,
  hasWaitingChange,
  type TicketChanges,
} from '@/services/domain/ticket-service/change-log'
import { findKnownBundle } from '@/services/domain/ticket-service/outbox'
import { haveTicketItemsChanged } from '@/services/domain/ticket-service/line-keys'
import { toLineRecord } from '@/services/domain/ticket-service/line-records'
import { deleteTickets, outbox } from '@/services/domain/ticket-service/local-tables'
import { cacheBundles } from '@/services/domain/ticket-service/read-cache'
import { billColumnsOf, isClosedStatus } from '@/services/domain/ticket-service/records'
import { isRefusal } from '@/services/platform/push-pending'
import { executeSelectQuery, safeExecuteQuery } from '@/services/platform/database/engine'
import { writeTransaction } from '@/services/platform/database/transaction'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import { supabase } from '@/services/platform/supabase'
import type { Json } from '@/types/database'
import type { TicketAnswer, TicketBundle, TicketLineRow, TicketStructureOp } from '@/types/ticket'
import { messageOf } from '@/utils/errors'
import { parseJsonList, parseJsonRecord } from '@/utils/json'
import { createTurns } from '@/utils/turns'

import { shelveCopies } from './shelve'
import {
  noticeOfLateLines,
  noticeOfRefusal,
  noticeOfSecondPayment,
  noticeOfUnseenLines,
  type TicketNotice,
} from './notices'

// Does on the backend what was done to tickets on this device, in its order and each change once. The backend applies it
// to the tickets as they are there: it never gets a copy in place of its own.

interface Done {
  /** As the backend has them now. */
  bundles: TicketBundle[]
  /** Call it once these are in the read cache. */
  notice?: () => TicketNotice | Promise<TicketNotice>
}

async function call(request: PromiseLike<{ data: unknown; error: unknown }>) {
  const { data, error } = await request
  if (error) throw error
  return data
}

const linesOf = (lines: readonly TicketLineRow[]) =>
  lines.map((line) => toLineRecord(line, null)) as unknown as Json

const hasMoved = (answer: TicketAnswer): answer is TicketAnswer & { moved_to: TicketBundle } =>
  Boolean(answer.moved_to)

const bundlesOf = (answer: TicketAnswer): TicketBundle[] =>
  hasMoved(answer) ? [answer, answer.moved_to] : [answer]

const replays: { [Type in keyof TicketChanges]: (change: TicketChanges[Type], id: string) => Promise<Done> } =
  {
    async save({ ticket, items, loaded }, id) {
      const answer = (await call(
        supabase.rpc('save_ticket_with_items', {
          p_ticket: ticket as Json,
          p_items: linesOf(items),
          p_loaded: linesOf(loaded),
          p_change_id: id,
          p_is_late: true,
        }),
      )) as TicketAnswer
      // It may have been stored before, and closed with its ticket.
      const isElsewhere = hasMoved(answer) || isClosedStatus(answer.ticket.status)
      const isToTell = isElsewhere && haveTicketItemsChanged(loaded, items)
      const quantityBefore = (id: string) => loaded.find((line) => line.id === id)?.quantity ?? 0
      const hasAdded = items.some((line) => line.quantity > quantityBefore(line.id))
      const notice = isToTell ? () => noticeOfLateLines(answer, hasAdded) : undefined
      return { bundles: bundlesOf(answer), notice }
    },

    async close({ ticket, items, loaded, paymentId }, id) {
      const answer = (await call(
        supabase.rpc('close_ticket', {
          p_ticket: ticket as Json,
          ...(items && { p_items: linesOf(items), p_loaded: linesOf(loaded ?? []) }),
          ...(paymentId && { p_payment_id: paymentId }),
          p_change_id: id,
        }),
      )) as TicketAnswer
      const bundles = bundlesOf(answer)
      if (answer.paid_twice) {
        await safeExecuteQuery("UPDATE payments SET payment_status = 'Paid Twice' WHERE client_txn_id = ?", [
          paymentId,
        ])
        return { bundles, notice: () => noticeOfSecondPayment(answer, ticket.total_amount) }
      }
      return { bundles, notice: hasMoved(answer) ? () => noticeOfUnseenLines(answer) : undefined }
    },

    async merge({ targetId, sourceId, voidedBy, joined }, id) {
      const answer = (await call(
        supabase.rpc('merge_tickets', {
          p_target_id: targetId,
          p_source_id: sourceId,
          p_voided_by: voidedBy,
          p_change_id: id,
          p_joined: joined,
        }),
      )) as Record<'target' | 'source', TicketBundle>
      return { bundles: [answer.target, answer.source] }
    },

    async split({ ticketId, newTicketId, moves, newTicketName, createdBy }, id) {
      const answer = (await call(
        supabase.rpc('split_ticket', {
          p_ticket_id: ticketId,
          p_moves: moves as unknown as Json,
          p_new_ticket_id: newTicketId,
          p_new_ticket_name: newTicketName,
          p_created_by: createdBy,
          p_change_id: id,
        }),
      )) as Record<'source' | 'new_ticket', TicketBundle>
      return { bundles: [answer.source, answer.new_ticket] }
    },
  }

const replay = ({ id, op_type, payload }: TicketStructureOp) =>
  replays[op_type as 'save'](parseJsonRecord(payload) as unknown as TicketChanges['save'], id)

/** The backend hears of them after the ticket. Until then a further print must not pass for the first. */
async function withBillsPrintedHere(tx: SqliteConnection, bundles: readonly TicketBundle[]) {
  const counted: TicketBundle[] = []
  for (const { ticket, items } of bundles) {
    const known = (await findKnownBundle(tx, ticket.id))?.ticket
    const isAhead = Number(known?.bill_print_count ?? 0) > ticket.bill_print_count
    counted.push({ ticket: isAhead ? { ...ticket, ...billColumnsOf(known) } : ticket, items })
  }
  return counted
}

/** The tickets on which nothing else waits are as the backend answers them from now on. */
async function settle(tx: SqliteConnection, op: TicketStructureOp, ids: readonly string[], done: Done) {
  const now = new Date()
  const weekAgo = new Date(now.getTime() - 7 * 24 * 60 * 60 * 1000).toISOString()
  await tx.run(
    "UPDATE pending_ticket_structure_ops SET sync_status = 'synced', error_message = NULL, updated_at = ? WHERE id = ?",
    [now.toISOString(), op.id],
  )
  await tx.run("DELETE FROM pending_ticket_structure_ops WHERE sync_status = 'synced' AND updated_at < ?", [
    weekAgo,
  ])
  await cacheBundles(tx, await withBillsPrintedHere(tx, done.bundles))
  for (const id of ids) {
    if (await hasWaitingChange(tx, id)) continue
    await tx.run('DELETE FROM pending_ticket_completions WHERE id = ?', [id])
    await deleteTickets(tx, outbox, [id])
  }
}

const REFUSALS = 5

/** A payment is never given up: its ticket would be charged again. One that the backend does not have needs no closing. */
function isFinal({ op_type, refusals }: TicketStructureOp, error: unknown): boolean {
  if (!isRefusal(error)) return false
  if (/^Ticket (not found|is already)/.test(messageOf(error))) return true
  return op_type !== 'close' && refusals + 1 >= REFUSALS
}

/** What is refused again and again would keep its tickets on this device for good. */
async function giveUp(
  op: TicketStructureOp,
  ids: readonly string[],
  error: unknown,
): Promise<TicketNotice | undefined> {
  console.warn('[TicketSyncService] Ticket change refused:', op.id, error)
  const name = await writeTransaction(async (tx) => {
    await tx.run(
      "UPDATE pending_ticket_structure_ops SET sync_status = 'conflict', error_message = ?, updated_at = ? WHERE id = ?",
      [messageOf(error), new Date().toISOString(), op.id],
    )
    const ticket = await tx.first<{ ticket_name: string | null }>(
      'SELECT ticket_name FROM saved_orders WHERE id = ?',
      [ids[0]],
    )
    for (const id of ids) {
      if (await hasWaitingChange(tx, id)) continue
      await tx.run('DELETE FROM pending_ticket_completions WHERE id = ?', [id])
      await shelveCopies(tx, [id])
    }
    return ticket?.ticket_name ?? null
  })
  // A sale whose ticket was never stored has nothing to close.
  return op.op_type === 'close' && messageOf(error).includes('not found')
    ? undefined
    : noticeOfRefusal(name, messageOf(error))
}

export interface Replayed {
  tickets: number
  items: number
  /** Whose changes must wait for an earlier one. */
  locked: Set<unknown>
  notices: TicketNotice[]
}

/** Android sends no more at once. */
const takeTurn = createTurns(5)

/**
 * Over a slow line each answer takes seconds, so after an outage the orders of different tickets travel together. What builds
 * on an earlier change of its ticket waits for that.
 */
function sendTogether(ops: readonly TicketStructureOp[]): Map<string, Promise<Done>> {
  const answers = new Map<string, Promise<Done>>()
  const concerned = new Set<string>()
  for (const op of ops) {
    const ids = parseJsonList(op.ticket_ids).map(String)
    if (!changesBeingSent.has(op.id) && !ids.some((id) => concerned.has(id))) {
      const answer = takeTurn(() => replay(op))
      answer.catch(() => undefined)
      answers.set(op.id, answer)
    }
    ids.forEach((id) => concerned.add(id))
  }
  return answers
}

export async function replayTicketChanges(): Promise<Replayed> {
  const ops = await executeSelectQuery<TicketStructureOp>(
    "SELECT * FROM pending_ticket_structure_ops WHERE sync_status = 'pending' ORDER BY rowid",
  )
  const replayed: Replayed = { tickets: 0, items: 0, locked: new Set(), notices: [] }
  const { locked, notices } = replayed
  const answers = sendTogether(ops)
  for (const op of ops) {
    const ids = parseJsonList(op.ticket_ids).map(String)
    const lock = () => ids.forEach((id) => locked.add(id))
    if (changesBeingSent.has(op.id) || ids.some((id) => locked.has(id))) {
      lock()
      continue
    }
    try {
      const done = await (answers.get(op.id) ?? replay(op))
      await writeTransaction((tx) => settle(tx, op, ids, done))
      replayed.tickets += ids.length
      if (op.op_type === 'save') replayed.items += done.bundles[0]!.items.length
      if (done.notice) notices.push(await done.notice())
    } catch (error) {
      if (isFinal(op, error)) {
        const notice = await giveUp(op, ids, error)
        if (notice) notices.push(notice)
        continue
      }
      console.error('[TicketSyncService] Ticket change failed:', op.id, error)
      lock()
      await safeExecuteQuery(
        'UPDATE pending_ticket_structure_ops SET error_message = ?, refusals = refusals + ?, updated_at = ? WHERE id = ?',
        [messageOf(error), isRefusal(error) ? 1 : 0, new Date().toISOString(), op.id],
      )
    }
  }
  return replayed
}
