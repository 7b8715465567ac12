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
import { findDeviceCopy, hasPendingLocalTicket, nextWriteTime, requestTicketSync, writeCopy } from './outbox'
import { saveThenSend } from './save-then-send'
import { type IdentifiedSplit, isMerged, mergeBundles, splitBundle } from './structure-rules'

// Merging and splitting. Repeating what is already done succeeds.

export const enqueueTicketStructureOp = <Type extends 'merge' | 'split'>(
  type: Type,
  ticketIds: readonly string[],
  change: TicketChanges[Type],
) => writeTransaction((tx) => logTicketChange(tx, type, ticketIds, change, nextWriteTime()))

async function isForBackend(ticketIds: readonly string[]): Promise<boolean> {
  if (!(await mayBeOnline())) return false
  return !(await Promise.all(ticketIds.map(hasPendingLocalTicket))).includes(true)
}

const areOnDevice = (ticketIds: readonly string[]) =>
  writeTransaction(async (tx) => {
    for (const id of ticketIds) if (!(await findDeviceCopy(tx, id))) return false
    return true
  })

interface StructureChange<Result> {
  ticketIds: readonly string[]
  /** Those of `ticketIds` that existed before the change. */
  sources: readonly string[]
  /** Logs the change under the id. */
  write: (tx: SqliteConnection, now: string, changeId: string) => Promise<Result>
  send: () => Promise<Result>
  bundlesOf: (result: Result) => readonly TicketBundle[]
}

async function mergeOrSplit<Result>({ sources, write, ...change }: StructureChange<Result>): Promise<Result> {
  const changeId = randomUUID()
  const save = () => writeTransaction((tx) => write(tx, nextWriteTime(), changeId))
  if (await isForBackend(sources)) {
    if (!(await areOnDevice(sources))) return change.send()
    return saveThenSend({ ...change, changeId, save })
  }
  const result = await save()
  requestTicketSync()
  return result
}

/** The two tickets of a procedure's answer. */
function bundlesOf(answer: unknown, first: string, second: string): [TicketBundle, TicketBundle] {
  const record = [answer].flat()[0] as Record<string, TicketBundle>
  const read = (name: string) => ({ ...record[name]!, items: record[name]?.items ?? [] })
  return [read(first), read(second)]
}

// Merging

async function mergeOnBackend(input: MergeTicketsInput): Promise<MergeTicketsResult> {
  const { data, error } = await supabase.rpc('merge_tickets', {
    p_target_id: input.targetId,
    p_source_id: input.sourceId,
    p_voided_by: input.voidedBy || null,
  })
  if (error) throw error
  const [target, source] = bundlesOf(data, 'target', 'source')
  return { target, source }
}

async function mergeOnDevice(tx: SqliteConnection, input: MergeTicketsInput, now: string, changeId: string) {
  const { targetId, sourceId } = input
  const voidedBy = input.voidedBy || null
  const target = await findDeviceCopy(tx, targetId)
  const source = await findDeviceCopy(tx, sourceId)
  if (!target || !source) throw new Error('One or both tickets are not available offline')
  if (isMerged({ target, source })) return { target, source }
  const merged = mergeBundles({ target, source }, voidedBy, now)
  await writeCopy(tx, merged.target)
  await writeCopy(tx, merged.source)
  const change = { targetId, sourceId, voidedBy, joined: merged.joined }
  await logTicketChange(tx, 'merge', [targetId, sourceId], change, now, changeId)
  return { target: await readBack(tx, targetId), source: await readBack(tx, sourceId) }
}

const readBack = async (tx: SqliteConnection, id: string) => (await findDeviceCopy(tx, id))!

export async function mergeTickets(input: MergeTicketsInput): Promise<MergeTicketsResult> {
  const ticketIds = [input.targetId, input.sourceId]
  if (input.targetId === input.sourceId) throw new Error('Cannot merge a ticket into itself')
  return mergeOrSplit({
    ticketIds,
    sources: ticketIds,
    write: (tx, now, changeId) => mergeOnDevice(tx, input, now, changeId),
    send: () => mergeOnBackend(input),
    bundlesOf: ({ target, source }) => [target, source],
  })
}

// Splitting

async function splitOnBackend(input: IdentifiedSplit): Promise<SplitTicketResult> {
  const { data, error } = await supabase.rpc('split_ticket', {
    p_ticket_id: input.ticketId,
    p_moves: [...input.moves],
    p_new_ticket_name: input.newTicketName || null,
    p_created_by: input.createdBy || null,
    p_new_ticket_id: input.newTicketId,
  })
  if (error) throw error
  const [source, newTicket] = bundlesOf(data, 'source', 'new_ticket')
  return { source, newTicket }
}

async function splitOnDevice(tx: SqliteConnection, input: IdentifiedSplit, now: string, changeId: string) {
  const { ticketId, newTicketId } = input
  const source = await findDeviceCopy(tx, ticketId)
  if (!source) throw new Error('Ticket is not available offline')
  if (!(await findDeviceCopy(tx, newTicketId))) {
    const split = splitBundle(source, input, now)
    await writeCopy(tx, split.source)
    await writeCopy(tx, split.newTicket)
    const change = {
      ticketId,
      newTicketId,
      moves: split.moves,
      newTicketName: input.newTicketName || null,
      createdBy: input.createdBy || null,
    }
    await logTicketChange(tx, 'split', [ticketId, newTicketId], change, now, changeId)
  }
  return { source: await readBack(tx, ticketId), newTicket: await readBack(tx, newTicketId) }
}

export async function splitTicket(input: SplitTicketInput): Promise<SplitTicketResult> {
  const moves = input.moves
    .map((move) => ({ ...move, quantity: Number(move.quantity), new_id: randomUUID() }))
    .filter((move) => move.quantity > 0)
  if (moves.length === 0) throw new Error('At least one item quantity must be moved')
  const split = { ...input, moves }
  return mergeOrSplit({
    ticketIds: [split.ticketId, split.newTicketId],
    sources: [split.ticketId],
    write: (tx, now, changeId) => splitOnDevice(tx, split, now, changeId),
    send: () => splitOnBackend(split),
    bundlesOf: ({ source, newTicket }) => [source, newTicket],
  })
}
