import { updateRow } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import { supabase } from '@/services/platform/supabase'
import type { TicketLineStatus, TicketRecord, TicketStatus, TicketVoidDetails } from '@/types/ticket'

import { changeOnBackend, changeOnDevice, changeTicket } from './change'
import { keepChange, nextWriteTime } from './outbox'
import { readCache } from './local-tables'
import { logged } from './logged'
import { noteAccepted, patchCachedTicket } from './read-cache'
import { isVoidedStatus, toStoredStatus } from './records'

const findTicketOfLine = (lineId: string) =>
  writeTransaction((tx) =>
    tx.first<{ id: string }>(
      `SELECT saved_order_id AS id FROM saved_order_items WHERE id = ? AND sync_status = 'pending'
       UNION ALL SELECT saved_order_id FROM cached_saved_order_items WHERE id = ?`,
      [lineId, lineId],
    ),
  )

export const updateTicketItemStatus = logged(
  'Error updating ticket item status:',
  async (lineId: string, status: TicketLineStatus) => {
    const ticketId = (await findTicketOfLine(lineId))?.id ?? ''
    const updated_at = nextWriteTime()
    const isChangedHere = await changeOnDevice(ticketId, (tx, copy) =>
      keepChange(tx, copy, {
        ticket: { ...copy.ticket, updated_at },
        items: copy.items.map((line) => (line.id === lineId ? { ...line, status, updated_at } : line)),
      }),
    )
    if (isChangedHere) return true
    const { error } = await supabase.from('saved_order_items').update({ status, updated_at }).eq('id', lineId)
    if (error) throw error
    await noteAccepted(async (tx) => {
      await updateRow(tx, readCache.lines, lineId, { status, updated_at })
      await patchCachedTicket(tx, ticketId, {})
    })
    return true
  },
)

/** Without a payment. A paid ticket is closed by `completePaidTicket`. */
export const completeTicket = logged(
  'Error completing ticket:',
  async (ticketId: string, completedBy: string | null) => {
    const now = nextWriteTime()
    const completion = { completed_by: completedBy, completed_at: now, updated_at: now }
    await changeTicket(ticketId, { status: 'completed', ...completion })
    return true
  },
)

export const updateTicketStatus = logged(
  'Error updating ticket status:',
  async (ticketId: string, status: TicketStatus, voidDetails?: TicketVoidDetails) => {
    const isVoid = isVoidedStatus(status)
    const { voidReasonCode, voidReasonNote, voidedBy } = (isVoid && voidDetails) || {}
    if (isVoid && !voidReasonCode?.trim()) throw new Error('A void reason is required')
    const now = nextWriteTime()
    await changeTicket(ticketId, {
      status: toStoredStatus(status),
      completed_at: status === 'completed' ? now : null,
      void_reason_code: voidReasonCode?.trim() || null,
      void_reason_note: voidReasonNote?.trim() || null,
      voided_by: voidedBy || null,
      voided_at: isVoid ? now : null,
      updated_at: now,
    })
    return true
  },
)

export const scheduleTicket = logged('Error scheduling ticket:', (ticketId: string) =>
  updateTicketStatus(ticketId, 'scheduled'),
)

export const unscheduleTicket = logged('Error unscheduling ticket:', (ticketId: string) =>
  updateTicketStatus(ticketId, 'active'),
)

// On the backend only

/** Records no reason for a void. */
export async function batchUpdateTicketStatus(
  ticketIds: readonly string[],
  status: TicketStatus,
  completedBy?: string | null,
): Promise<{ success: string[]; failed: string[] }> {
  const now = nextWriteTime()
  const completion = status === 'completed' && completedBy && { completed_by: completedBy, completed_at: now }
  const changes = { status: toStoredStatus(status), updated_at: now, ...completion }
  const update = (id: string) => logged(`Error updating ticket ${id}:`, changeOnBackend)(id, changes)
  const outcomes = await Promise.allSettled(ticketIds.map(update))
  const ended = (how: string) => ticketIds.filter((_, index) => outcomes[index]?.status === how)
  return { success: ended('fulfilled'), failed: ended('rejected') }
}

export const optimisticUpdateTicket = logged(
  'Error in optimistic update:',
  async (ticketId: string, fields: Partial<TicketRecord>) => {
    await changeOnBackend(ticketId, { ...fields, updated_at: nextWriteTime() })
    return true
  },
)
