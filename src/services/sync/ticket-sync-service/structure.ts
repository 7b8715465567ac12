import { retireCopies } from '@/services/domain/ticket-service/copies'
import { isRefusal } from '@/services/platform/push-pending'
import { executeSelectQuery, safeExecuteQuery } from '@/services/platform/database/engine'
import { writeTransaction } from '@/services/platform/database/transaction'
import { supabase } from '@/services/platform/supabase'
import type { Json } from '@/types/database'
import type { TicketStructureOp } from '@/types/ticket'
import { messageOf } from '@/utils/errors'
import { parseJsonList, parseJsonRecord } from '@/utils/json'

import { findRemoteTicket, saveTicket, shelveCopies, type TicketCopy } from './copies'
import { undoOvertakenMerge } from './overtaken-merge'

/**
 * - synced: the backend has done it
 * - fallback: it is not repeated there; the tickets are saved as they are on this device
 * - conflict: one of the tickets was closed elsewhere, and the backend's tickets stand
 * - null: the operation lacks what it needs, and stays as it is
 */
type Outcome = 'synced' | 'fallback' | 'conflict' | null

interface MergePayload {
  targetId?: string
  sourceId?: string
  voidedBy?: string | null
  /** The tickets were copies of the backend's, where others may have changed them since. */
  useRpcReplay?: boolean
  sourceBefore?: TicketCopy
  targetBefore?: TicketCopy
}

interface SplitPayload {
  ticketId?: string
  newTicketId?: string
  moves?: Json[]
  newTicketName?: string | null
  createdBy?: string | null
  useRpcReplay?: boolean
}

const says = (error: unknown, ...texts: string[]) =>
  texts.some((text) => messageOf(error).toLowerCase().includes(text))

const isNotFound = (error: { code: string }) => error.code === 'P0002' || says(error, 'not found')

/** True when something was missing. The source was open when it was merged. */
async function recreateMissingTickets({ sourceId, targetId, ...payload }: MergePayload): Promise<boolean> {
  const { sourceBefore, targetBefore } = payload
  const reopened = { status: 'active', void_reason_code: null, void_reason_note: null }
  const source = sourceBefore?.ticket && {
    ...sourceBefore,
    ticket: { ...sourceBefore.ticket, ...reopened, voided_by: null, voided_at: null },
  }
  let isRecreated = false
  for (const [id, before] of [
    [sourceId, source],
    [targetId, targetBefore],
  ] as const) {
    if (!id || !before?.ticket || (await findRemoteTicket(id))) continue
    await saveTicket(before.ticket, before.items)
    isRecreated = true
  }
  return isRecreated
}

export async function syncMergeStructureOp(payload: MergePayload, mayRecreate = true): Promise<Outcome> {
  const { targetId, sourceId, voidedBy, useRpcReplay } = payload
  if (!targetId || !sourceId) return null
  const undoIfOvertaken = () => undoOvertakenMerge(targetId, sourceId, payload.sourceBefore)
  if (!useRpcReplay) {
    await undoIfOvertaken()
    return 'fallback'
  }
  const { error } = await supabase.rpc('merge_tickets', {
    p_target_id: targetId,
    p_source_id: sourceId,
    p_voided_by: voidedBy || null,
  })
  if (!error) return 'synced'
  if (says(error, 'only active tickets can be merged', 'cannot merge')) {
    const source = await findRemoteTicket(sourceId)
    if (source?.status !== 'active') await undoIfOvertaken()
    // As after an answer that never reached this device
    return !source || source.void_reason_code === 'merged' ? 'synced' : 'conflict'
  }
  if (isNotFound(error) && mayRecreate && (await recreateMissingTickets(payload)))
    return syncMergeStructureOp(payload, false)
  throw error
}

export async function syncSplitStructureOp(payload: SplitPayload): Promise<Outcome> {
  const { ticketId, newTicketId, moves = [], newTicketName, createdBy, useRpcReplay } = payload
  if (!ticketId || !newTicketId || moves.length === 0) return null
  if (!useRpcReplay) return 'fallback'
  const { error } = await supabase.rpc('split_ticket', {
    p_ticket_id: ticketId,
    p_moves: moves,
    p_new_ticket_name: newTicketName || null,
    p_created_by: createdBy || null,
    p_new_ticket_id: newTicketId,
  })
  if (!error) return 'synced'
  const isClosed = says(error, 'only active tickets can be split')
  if (isClosed || says(error, 'destination ticket already exists', 'missing ticket item')) {
    if (await findRemoteTicket(newTicketId)) return 'synced'
    if (isClosed) return 'conflict'
  }
  throw error
}

async function replay({ op_type, payload }: TicketStructureOp): Promise<Outcome> {
  const parsed = parseJsonRecord(payload) ?? {}
  try {
    if (op_type === 'merge') return await syncMergeStructureOp(parsed)
    if (op_type === 'split') return await syncSplitStructureOp(parsed)
    return null
  } catch (error) {
    // What is refused today is refused tomorrow, and would keep its tickets on this device for good.
    if (!isRefusal(error)) throw error
    console.warn('[TicketSyncService] Structure op refused, saving its tickets as they are:', error)
    return 'fallback'
  }
}

/** A ticket on which somebody has worked since keeps its copy: it is saved whole after this. */
async function settle(
  op: TicketStructureOp,
  ids: readonly string[],
  outcome: NonNullable<Outcome>,
): Promise<void> {
  const now = new Date().toISOString()
  const sync_status = outcome === 'conflict' ? 'conflict' : 'synced'
  await writeTransaction(async (tx) => {
    if (outcome !== 'fallback') {
      const changed = await tx.all<{ id: string }>(
        "SELECT id FROM saved_orders WHERE sync_status = 'pending' AND updated_at <> ?",
        [op.created_at],
      )
      const untouched = ids.filter((id) => !changed.some((ticket) => ticket.id === id))
      await (outcome === 'synced' ? retireCopies : shelveCopies)(tx, untouched)
    }
    await tx.run(
      'UPDATE pending_ticket_structure_ops SET sync_status = ?, error_message = NULL, updated_at = ? WHERE id = ?',
      [sync_status, now, op.id],
    )
  })
}

/**
 * Repeats the merges and splits of this device on the backend, oldest first. Answers how many tickets that has
 * settled, and the tickets which must wait: saved before their merge, they would be merged twice.
 */
export async function syncPendingTicketStructureOps(): Promise<{ synced: number; locked: Set<unknown> }> {
  const ops = await executeSelectQuery<TicketStructureOp>(
    "SELECT * FROM pending_ticket_structure_ops WHERE sync_status = 'pending' ORDER BY created_at, rowid",
  )
  const locked = new Set<unknown>()
  let synced = 0
  for (const op of ops) {
    const ids = parseJsonList(op.ticket_ids).map(String)
    const lock = () => ids.forEach((id) => locked.add(id))
    if (ids.some((id) => locked.has(id))) {
      lock()
      continue
    }
    try {
      const outcome = await replay(op)
      if (outcome) await settle(op, ids, outcome)
      if (outcome === 'synced') synced += ids.length
    } catch (error) {
      console.error('[TicketSyncService] Structure op sync failed:', op.id, error)
      lock()
      await safeExecuteQuery(
        'UPDATE pending_ticket_structure_ops SET error_message = ?, updated_at = ? WHERE id = ?',
        [messageOf(error), new Date().toISOString(), op.id],
      )
    }
  }
  return { synced, locked }
}
