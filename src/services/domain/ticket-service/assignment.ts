import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { supabase } from '@/services/platform/supabase'
import type { TicketTransferRequest, TicketTransferResult } from '@/types/ticket'
import { distinct } from '@/utils/distinct'

import { changeTicket } from './change'
import { nextWriteTime } from './outbox'
import { logged } from './logged'

type MemberId = string | null | undefined

/** Also moves the ticket to this register's location. Only an assignment that goes straight to the backend is logged. */
export const assignTicket = logged(
  'Error assigning ticket:',
  async (
    ticketId: string,
    assignedTo: MemberId,
    assignedBy?: MemberId,
    notes?: string | null,
    assignedFrom?: MemberId,
  ) => {
    const location_id = getCurrentLocationId()
    const assignment = { assigned_to: assignedTo || null, ...(location_id && { location_id }) }
    await changeTicket(ticketId, { ...assignment, updated_at: nextWriteTime() }, async () => {
      // The backend fills in the signed-in account and the time.
      const { error } = await supabase.from('ticket_assignments').insert({
        ...assignment,
        ticket_id: ticketId,
        assigned_from: assignedFrom || null,
        assigned_by: assignedBy || null,
        notes: notes || null,
      })
      if (error) console.warn('Failed to log ticket assignment:', error)
    })
    return true
  },
)

/** Never throws: a ticket that could not be handed over is among the failed ones. */
export async function transferOpenOrders(request: TicketTransferRequest): Promise<TicketTransferResult> {
  const { toMemberId, fromMemberId, assignedBy, notes } = request
  const ids = toMemberId && toMemberId !== fromMemberId ? distinct(request.ticketIds) : []
  const isMoved = await Promise.all(
    ids.map((id) =>
      assignTicket(id, toMemberId, assignedBy, notes, fromMemberId).catch((error) => {
        console.error(`Error transferring ticket ${id}:`, error)
        return false
      }),
    ),
  )
  return {
    transferred: ids.filter((_, index) => isMoved[index]),
    failed: ids.filter((_, index) => !isMoved[index]),
  }
}

/** Newest first. Only the backend has them. */
export const getTicketAssignments = logged('Error fetching ticket assignments:', async (ticketId: string) => {
  const locationId = getCurrentLocationId()
  const { data, error } = await supabase
    .from('ticket_assignments')
    .select(
      `*, assigned_to_member:team_members!ticket_assignments_assigned_to_fkey(preferred_name, last_name),
      assigned_by_member:team_members!ticket_assignments_assigned_by_fkey(preferred_name, last_name)`,
    )
    .match({ ticket_id: ticketId, ...(locationId && { location_id: locationId }) })
    .order('assigned_at', { ascending: false })
  if (error) throw error
  return data
})
