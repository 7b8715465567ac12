import {
  changesBeingSent,
  hasWaitingChange,
  type TicketChanges,
} from '@/services/domain/ticket-service/change-log'
import { findDeviceCopy } from '@/services/domain/ticket-service/outbox'
import { haveTicketItemsChanged } from '@/services/domain/ticket-service/line-keys'
import { toLineRecord } from '@/services/domain/ticket-service/line-records'
import { deleteTickets, outbox } from '@/services/domain/ticket-service/local-tables'
import { cacheBundles } from '@/services/domain/ticket-service/read-cache'
import { billColumnsOf, isClosedStatus } from '@/services/domain/ticket-service/records'
import { isRefusal } from '@/services/platform/sending'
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

// Repeats on the backend what was done to tickets on this device, in order and each change once. The backend applies a
// change to its own ticket, which may have changed elsewhere: the device's copy never replaces it.

interface Done {
  /** As the backend has them now. */
  bundles: TicketBundle[]
  /** Call it once the bundles are in the read cache. */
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

function readSave({ loaded, items }: TicketChanges['save'], answer: TicketAnswer): Done {
  // Closed without `moved_to`: the save had arrived, and only its answer was lost.
  const isElsewhere = hasMoved(answer) || isClosedStatus(answer.ticket.status)
  const isNoticeDue = isElsewhere && haveTicketItemsChanged(loaded, items)
  const quantityBefore = (id: string) => loaded.find((line) => line.id === id)?.quantity ?? 0
  const hasAdded = items.some((line) => line.quantity > quantityBefore(line.id))
  const notice = isNoticeDue ? () => noticeOfLateLines(answer, hasAdded) : undefined
  return { bundles: bundlesOf(answer), notice }
}

const readChange = <Type extends keyof TicketChanges>({ payload }: TicketStructureOp) =>
  parseJsonRecord(payload) as unknown as TicketChanges[Type]

/** One request for all saves: over a slow line each answer takes seconds, and guests wait for their food. */
async function replaySaves(ops: readonly TicketStructureOp[]): Promise<(() => Done)[]> {
  const saves = ops.map((op) => readChange<'save'>(op))
  const p_saves = saves.map(({ ticket, items, loaded }, index) => ({
    ticket,
    items: linesOf(items),
    loaded: linesOf(loaded),
    change_id: ops[index]!.id,
  })) as unknown as Json
  const answers = (await call(supabase.rpc('save_tickets_with_items', { p_saves }))) as (
    TicketAnswer | { error: unknown }
  )[]
  return answers.map((answer, index) => () => {
    if ('error' in answer) throw answer.error
    return readSave(saves[index]!, answer)
  })
}

type SingleChanges = Omit<TicketChanges, 'save'>

const replays: { [Type in keyof SingleChanges]: (change: SingleChanges[Type], id: string) => Promise<Done> } =
  {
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

const replay = (op: TicketStructureOp) => replays[op.op_type as 'close'](readChange<'close'>(op), op.id)

/** Bill prints are reported after the ticket. Until then this device's count stands: the next print is not the first. */
async function withBillsPrintedHere(tx: SqliteConnection, bundles: readonly TicketBundle[]) {
  const counted: TicketBundle[] = []
  for (const { ticket, items } of bundles) {
    const local = (await findDeviceCopy(tx, ticket.id))?.ticket
    const isAhead = Number(local?.bill_print_count ?? 0) > ticket.bill_print_count
    counted.push({ ticket: isAhead ? { ...ticket, ...billColumnsOf(local) } : ticket, items })
  }
  return counted
}

/** From now on a ticket is shown as the backend has it, unless another of its changes still waits. */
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

const MAX_REFUSALS = 5

/** Whether a change is sent no more. A payment goes on after refusals: its ticket would be charged again. */
function isFinal({ op_type, refusals }: TicketStructureOp, error: unknown): boolean {
  if (!isRefusal(error)) return false
  if (/^Ticket (not found|is already)/.test(messageOf(error))) return true
  return op_type !== 'close' && refusals + 1 >= MAX_REFUSALS
}

/** Sets a refused change aside. Its tickets are shown as the backend has them again. */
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
  // A sale whose ticket the backend never had: there is nothing to close, and nothing to tell.
  return op.op_type === 'close' && messageOf(error).includes('not found')
    ? undefined
    : noticeOfRefusal(name, messageOf(error))
}

export interface Replayed {
  tickets: number
  items: number
  /** Some changes have yet to be sent, or sent again. */
  isUnfinished: boolean
  notices: TicketNotice[]
}

/** Android sends at most five requests at once. */
const takeTurn = createTurns(5)
/** So many fit through a slow line within the time limit of a request. */
const SAVES_AT_ONCE = 20

/** Sends changes of different tickets side by side. Saves go first: the kitchen waits for them. */
function sendTogether(ops: readonly TicketStructureOp[]): [TicketStructureOp, Promise<Done>][] {
  const [saves, others] = [true, false].map((isSave) =>
    ops.filter((op) => (op.op_type === 'save') === isSave),
  )
  const answers: [TicketStructureOp, Promise<Done>][] = []
  while (saves!.length > 0) {
    const some = saves!.splice(0, SAVES_AT_ONCE)
    const read = takeTurn(() => replaySaves(some))
    some.forEach((op, index) => answers.push([op, read.then((saved) => saved[index]!())]))
  }
  for (const op of others!) answers.push([op, takeTurn(() => replay(op))])
  // The caller awaits them one by one. Until then a failure must not count as unhandled.
  for (const [, answer] of answers) answer.catch(() => undefined)
  return answers
}

const ticketIdsOf = (op: TicketStructureOp) => parseJsonList(op.ticket_ids).map(String)

/** The changes that can be sent now: no earlier change of their tickets waits, and none of these is locked. */
function findNext(ops: readonly TicketStructureOp[], locked: ReadonlySet<string>): TicketStructureOp[] {
  const concerned = new Set(locked)
  return ops.filter((op) => {
    const ids = ticketIdsOf(op)
    const isNext = !changesBeingSent.has(op.id) && !ids.some((id) => concerned.has(id))
    ids.forEach((id) => concerned.add(id))
    return isNext
  })
}

export async function replayTicketChanges(): Promise<Replayed> {
  let waiting = await executeSelectQuery<TicketStructureOp>(
    "SELECT * FROM pending_ticket_structure_ops WHERE sync_status = 'pending' ORDER BY rowid",
  )
  const replayed: Replayed = { tickets: 0, items: 0, isUnfinished: false, notices: [] }
  const { notices } = replayed
  /** The tickets of failed changes: their later changes wait. */
  const locked = new Set<string>()

  async function finish(op: TicketStructureOp, answer: Promise<Done>) {
    const ids = ticketIdsOf(op)
    try {
      const done = await answer
      await writeTransaction((tx) => settle(tx, op, ids, done))
      replayed.tickets += ids.length
      if (op.op_type === 'save') replayed.items += done.bundles[0]!.items.length
      if (done.notice) notices.push(await done.notice())
    } catch (error) {
      if (isFinal(op, error)) {
        const notice = await giveUp(op, ids, error)
        if (notice) notices.push(notice)
        return
      }
      console.error('[TicketSyncService] Ticket change failed:', op.id, error)
      ids.forEach((id) => locked.add(id))
      await safeExecuteQuery(
        'UPDATE pending_ticket_structure_ops SET error_message = ?, refusals = refusals + ?, updated_at = ? WHERE id = ?',
        [messageOf(error), isRefusal(error) ? 1 : 0, new Date().toISOString(), op.id],
      )
    }
  }

  for (let next = findNext(waiting, locked); next.length > 0; next = findNext(waiting, locked)) {
    for (const [op, answer] of sendTogether(next)) await finish(op, answer)
    waiting = waiting.filter((op) => !next.includes(op))
  }
  replayed.isUnfinished = locked.size + waiting.length > 0
  return replayed
}
