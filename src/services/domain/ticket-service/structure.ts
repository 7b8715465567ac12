import { writeTransaction } from '@/services/platform/database/transaction'
import { randomUUID } from '@/services/platform/device/random'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import { mayBeOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import type {
  MergeTicketsInput,
  MergeTicketsResult,
  SplitTicketInput,
  SplitTicketResult,
  TicketBundle,
} from '@/types/ticket'

import { logTicketChange, type TicketChanges } from './change-log'
import { findKnownBundle, hasPendingLocalTicket, nextWriteTime, requestTicketSync, writeCopy } from './outbox'
import { cacheBundles, noteAccepted } from './read-cache'
import { isMerged, mergeBundles, splitBundle } from './structure-rules'

// Merging and splitting. Both may be tried again after a lost answer or a kill: what is already done is a success.

export const enqueueTicketStructureOp = <Type extends 'merge' | 'split'>(
  type: Type,
  ticketIds: readonly string[],
  change: TicketChanges[Type],
) => writeTransaction((tx) => logTicketChange(tx, type, ticketIds, change, nextWriteTime()))

async function isForBackend(...ticketIds: string[]): Promise<boolean> {
  if (!(await mayBeOnline())) return false
  return !(await Promise.all(ticketIds.map(hasPendingLocalTicket))).includes(true)
}

async function onDevice<Result>(write: (tx: SqliteConnection, now: string) => Promise<Result>) {
  const result = await writeTransaction((tx) => write(tx, nextWriteTime()))
  requestTicketSync()
  return result
}

/** The two tickets of a procedure's answer. */
function bundlesOf(answer: unknown, first: string, second: string): [TicketBundle, TicketBundle] {
  const record = [answer].flat()[0] as Record<string, TicketBundle>
  const read = (name: string) => ({ ...record[name]!, items: record[name]?.items ?? [] })
  return [read(first), read(second)]
}

async function fetchBundle(id: string): Promise<TicketBundle | null> {
  const { data, error } = await supabase
    .from('saved_orders')
    .select('*, items:saved_order_items(*)')
    .eq('id', id)
    .order('line_no', { referencedTable: 'items' })
    .maybeSingle()
  if (error) throw error
  if (!data) return null
  const { items, ...ticket } = data
  return { ticket, items }
}

// Merging

async function mergeOnBackend({
  targetId,
  sourceId,
  voidedBy,
}: MergeTicketsInput): Promise<MergeTicketsResult> {
  const { data, error } = await supabase.rpc('merge_tickets', {
    p_target_id: targetId,
    p_source_id: sourceId,
    p_voided_by: voidedBy || null,
  })
  if (!error) {
    const [target, source] = bundlesOf(data, 'target', 'source')
    return { target, source }
  }
  if (error.message.includes('Only active tickets')) {
    const [target, source] = await Promise.all([targetId, sourceId].map(fetchBundle))
    if (target && source && isMerged({ target, source })) return { target, source }
  }
  throw error
}

const mergeOnDevice = ({ targetId, sourceId, voidedBy }: MergeTicketsInput) =>
  onDevice(async (tx, now) => {
    const target = await findKnownBundle(tx, targetId)
    const source = await findKnownBundle(tx, sourceId)
    if (!target || !source) throw new Error('One or both tickets are not available offline')
    if (isMerged({ target, source })) return { target, source }
    const merged = mergeBundles({ target, source }, voidedBy || null, now)
    await writeCopy(tx, merged.target)
    await writeCopy(tx, merged.source)
    const change = { targetId, sourceId, voidedBy: voidedBy || null, joined: merged.joined }
    await logTicketChange(tx, 'merge', [targetId, sourceId], change, now)
    return { target: await readBack(tx, targetId), source: await readBack(tx, sourceId) }
  })

const readBack = async (tx: SqliteConnection, id: string) => (await findKnownBundle(tx, id))!

export async function mergeTickets(input: MergeTicketsInput): Promise<MergeTicketsResult> {
  if (input.targetId === input.sourceId) throw new Error('Cannot merge a ticket into itself')
  if (!(await isForBackend(input.targetId, input.sourceId))) return mergeOnDevice(input)
  const merged = await mergeOnBackend(input)
  await noteAccepted((tx) => cacheBundles(tx, [merged.target, merged.source]))
  return merged
}

// Splitting

async function splitOnBackend(input: SplitTicketInput): Promise<SplitTicketResult> {
  const { data, error } = await supabase.rpc('split_ticket', {
    p_ticket_id: input.ticketId,
    p_moves: [...input.moves],
    p_new_ticket_name: input.newTicketName || null,
    p_created_by: input.createdBy || null,
    p_new_ticket_id: input.newTicketId,
  })
  if (!error) {
    const [source, newTicket] = bundlesOf(data, 'source', 'new_ticket')
    return { source, newTicket }
  }
  if (error.message.includes('already exists')) {
    const [source, newTicket] = await Promise.all([input.ticketId, input.newTicketId].map(fetchBundle))
    if (source && newTicket) return { source, newTicket }
  }
  throw error
}

const splitOnDevice = (input: SplitTicketInput) =>
  onDevice(async (tx, now) => {
    const { ticketId, newTicketId } = input
    const source = await findKnownBundle(tx, ticketId)
    if (!source) throw new Error('Ticket is not available offline')
    if (!(await findKnownBundle(tx, newTicketId))) {
      const split = splitBundle(source, input, now, randomUUID)
      await writeCopy(tx, split.source)
      await writeCopy(tx, split.newTicket)
      const change = {
        ticketId,
        newTicketId,
        moves: split.moves,
        newTicketName: input.newTicketName || null,
        createdBy: input.createdBy || null,
      }
      await logTicketChange(tx, 'split', [ticketId, newTicketId], change, now)
    }
    return { source: await readBack(tx, ticketId), newTicket: await readBack(tx, newTicketId) }
  })

export async function splitTicket(given: SplitTicketInput): Promise<SplitTicketResult> {
  const moves = given.moves
    .map((move) => ({ ...move, quantity: Number(move.quantity) }))
    .filter((move) => move.quantity > 0)
  if (moves.length === 0) throw new Error('At least one item quantity must be moved')
  const input = { ...given, moves }
  if (!(await isForBackend(input.ticketId))) return splitOnDevice(input)
  const split = await splitOnBackend(input)
  await noteAccepted((tx) => cacheBundles(tx, [split.source, split.newTicket]))
  return split
}
