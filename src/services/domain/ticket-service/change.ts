import { updateRow } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import { randomUUID } from '@/services/platform/device/random'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import { mayBeOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import type { Json } from '@/types/database'
import type { TicketAnswer, TicketBundle, TicketRecord } from '@/types/ticket'

import { logTicketChange } from './change-log'
import {
  findDeviceCopy,
  findPendingCopy,
  findPendingStatus,
  keepChange,
  readCopy,
  requestTicketSync,
  writeCopy,
} from './outbox'
import { outbox } from './local-tables'
import { toLineRecord } from './line-records'
import { cacheBundles, noteAccepted, patchCachedTicket } from './read-cache'
import { closedTicketError, isClosedStatus } from './records'
import { BRIEF_PATIENCE_MS, saveThenSend } from './save-then-send'

// A change of a ticket's fields is made on this device, then on the backend. Offline, or while an earlier change waits,
// it waits too. Online, scheduling a ticket or opening it again needs an answer: another register may have charged it.

type Changes = Partial<TicketRecord>

const isClosing = ({ status }: Changes) => isClosedStatus(status)

/** Closes only the lines that this register has. A round that another register adds meanwhile stays open. */
async function closeOnDevice(
  tx: SqliteConnection,
  { ticket, items }: TicketBundle,
  changes: Changes,
  changeId?: string,
) {
  await writeCopy(tx, { ticket: { ...ticket, ...changes }, items })
  const change = { ticket: { ...changes, id: ticket.id }, loaded: items, items }
  await logTicketChange(tx, 'close', [ticket.id], change, changes.updated_at ?? ticket.updated_at, changeId)
}

const keepOnDevice = (tx: SqliteConnection, copy: TicketBundle, changes: Changes, id?: string) =>
  isClosing(changes)
    ? closeOnDevice(tx, copy, changes, id)
    : keepChange(tx, copy, { ...copy, ticket: { ...copy.ticket, ...changes } }, { id })

/** False, with nothing written, when the change is for the backend. */
export async function changeOnDevice(
  id: string,
  edit: (tx: SqliteConnection, copy: TicketBundle) => Promise<unknown>,
): Promise<boolean> {
  const isOnline = await mayBeOnline()
  const isChangedHere = await writeTransaction(async (tx) => {
    const copy = await (isOnline ? findPendingCopy : findDeviceCopy)(tx, id)
    if (!copy && !isOnline) throw new Error('Ticket is not available offline')
    if (copy) await edit(tx, copy)
    return copy !== null
  })
  if (isChangedHere) requestTicketSync()
  return isChangedHere
}

/** The status of a paid ticket is final. Completing it again succeeds, and leaves the first completion. */
function assertStaysCompleted(status: string) {
  if (status !== 'completed') throw closedTicketError('completed', status)
}

async function closeOnBackend(id: string, changes: Changes): Promise<void> {
  const copy = await writeTransaction((tx) => findDeviceCopy(tx, id))
  const lines = copy && (copy.items.map((line) => toLineRecord(line, copy.ticket)) as unknown as Json)
  const { data, error } = await supabase.rpc('close_ticket', {
    p_ticket: { ...changes, id },
    ...(lines && { p_items: lines, p_loaded: lines }),
  })
  if (error?.message.startsWith('Ticket is already completed')) {
    await noteAccepted((tx) => patchCachedTicket(tx, id, { status: 'completed' }))
    throw closedTicketError('completed', changes.status ?? '')
  }
  if (error) throw error
  const { moved_to, ...closed } = data as unknown as TicketAnswer
  await noteAccepted(async (tx) => {
    await cacheBundles(tx, moved_to ? [closed, moved_to] : [closed])
    await repeatOnDevice(tx, id, changes)
  })
}

export async function changeOnBackend(id: string, changes: Changes): Promise<void> {
  if (isClosing(changes)) return closeOnBackend(id, changes)
  const update = supabase.from('saved_orders').update(changes).eq('id', id)
  const { data, error } = await (changes.status ? update.neq('status', 'completed') : update).select('id')
  if (error) throw error
  if (data.length > 0) return void (await noteAccepted((tx) => repeatOnDevice(tx, id, changes)))

  const stored = await supabase.from('saved_orders').select('status').eq('id', id).maybeSingle()
  if (stored.error) throw stored.error
  if (!stored.data || !changes.status) throw new Error('Ticket not found')
  await noteAccepted((tx) => patchCachedTicket(tx, id, { status: 'completed' }))
  assertStaysCompleted(changes.status)
}

/** After the backend has made a change: makes it in the copies on this device too. */
async function repeatOnDevice(tx: SqliteConnection, id: string, changes: Changes) {
  await patchCachedTicket(tx, id, changes)
  const { ticket } = await readCopy(tx, id)
  if (ticket && ticket.sync_status !== 'pending')
    await updateRow(tx, outbox.tickets, id, { ...changes, sync_status: 'synced' })
}

/** Without an answer, a ticket that is on this device is changed here, and the change is sent later. */
async function changeThenSend(id: string, changes: Changes, send: () => Promise<void>): Promise<void> {
  const copy = await writeTransaction((tx) => findDeviceCopy(tx, id))
  if (!copy) return send()
  const changeId = randomUUID()
  const save = () => writeTransaction((tx) => keepOnDevice(tx, copy, changes, changeId))
  const patienceMs = isClosing(changes) ? undefined : BRIEF_PATIENCE_MS
  await saveThenSend({ changeId, ticketIds: [id], save, send, patienceMs })
}

/** `onAccepted` runs only when the change has gone straight to the backend. */
export async function changeTicket(
  id: string,
  changes: Changes,
  onAccepted?: () => Promise<void>,
): Promise<void> {
  const { status } = changes
  if (status && (await writeTransaction((tx) => findPendingStatus(tx, id))) === 'completed') {
    return assertStaysCompleted(status)
  }
  const isChangedHere = await changeOnDevice(id, async (tx, copy) => {
    if (status && copy.ticket.status === 'completed') return assertStaysCompleted(status)
    return keepOnDevice(tx, copy, changes)
  })
  if (isChangedHere) return
  const send = () => changeOnBackend(id, changes).then(onAccepted)
  await (status && !isClosing(changes) ? send() : changeThenSend(id, changes, send))
}
