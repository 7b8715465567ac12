import { updateRow } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import { mayBeOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import type { TicketRecord } from '@/types/ticket'

import {
  changeCopy,
  findPendingCopy,
  findPendingStatus,
  openCopy,
  readCopy,
  requestTicketSync,
} from './copies'
import { outbox } from './local-tables'
import { noteAccepted, patchCachedTicket } from './read-cache'
import { closedTicketError } from './records'

// Where a small change of a ticket goes: to the backend, unless that is out of reach or has yet to get the ticket's copy

type Changes = Partial<TicketRecord>

/** False, with nothing written, when the change is for the backend. */
export async function changeOnDevice(
  id: string,
  write: (tx: SqliteConnection, ticket: TicketRecord) => Promise<unknown>,
): Promise<boolean> {
  const isOnline = await mayBeOnline()
  const isKept = await writeTransaction(async (tx) => {
    const copy = await (isOnline ? findPendingCopy : openCopy)(tx, id)
    if (!copy && !isOnline) throw new Error('Ticket is not available offline')
    if (copy) await write(tx, copy.ticket)
    return copy !== null
  })
  if (isKept) requestTicketSync()
  return isKept
}

/** The status of a paid ticket is final. Completing it again succeeds, and leaves the first completion. */
function assertStaysCompleted(status: string) {
  if (status !== 'completed') throw closedTicketError('completed', status)
}

export async function changeOnBackend(id: string, changes: Changes): Promise<void> {
  const update = supabase.from('saved_orders').update(changes).eq('id', id)
  const { data, error } = await (changes.status ? update.neq('status', 'completed') : update).select('id')
  if (error) throw error
  if (data.length > 0) return void (await noteAccepted((tx) => followBackend(tx, id, changes)))

  const stored = await supabase.from('saved_orders').select('status').eq('id', id).maybeSingle()
  if (stored.error) throw stored.error
  if (!stored.data || !changes.status) throw new Error('Ticket not found')
  await noteAccepted((tx) => patchCachedTicket(tx, id, { status: 'completed' }))
  assertStaysCompleted(changes.status)
}

async function followBackend(tx: SqliteConnection, id: string, changes: Changes) {
  await patchCachedTicket(tx, id, changes)
  const { ticket } = await readCopy(tx, id)
  if (ticket && ticket.sync_status !== 'pending')
    await updateRow(tx, outbox.tickets, id, { ...changes, sync_status: 'synced' })
}

/** Answers where the change went. */
export async function changeTicket(id: string, changes: Changes): Promise<'device' | 'backend'> {
  const { status } = changes
  if (status && (await writeTransaction((tx) => findPendingStatus(tx, id))) === 'completed') {
    assertStaysCompleted(status)
    return 'device'
  }
  const isKept = await changeOnDevice(id, async (tx, ticket) =>
    status && ticket.status === 'completed' ? assertStaysCompleted(status) : changeCopy(tx, id, changes),
  )
  if (!isKept) await changeOnBackend(id, changes)
  return isKept ? 'device' : 'backend'
}
