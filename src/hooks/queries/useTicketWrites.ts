import { teamService } from '@/services/domain/team-service'
import { ticketService } from '@/services/domain/ticket-service'
import { queryKeys, teamQueryKeys } from '@/services/platform/query-keys'
import type { TicketLineStatus, TicketStatus, TicketTransferRequest, TicketVoidDetails } from '@/types/ticket'

import { alertFailure, inEveryDetail, inEveryList, invalidate } from './tickets/cache'
import { statusFieldsOf, updateStatusInList, withLineStatus } from './tickets/list-patches'
import { merging, useWrite } from './useWrite'

const { tickets } = queryKeys

/** Each of these writes sets a value: made twice, it is the same. */
const ticketWrite = { isRepeatable: true, refresh: [tickets.all()] }

// Status

function updateTicketStatusInCaches(
  ids: readonly string[],
  status: TicketStatus,
  reason?: TicketVoidDetails,
) {
  const fields = statusFieldsOf(status, new Date().toISOString(), reason)
  return [
    ...inEveryList((list, key) => updateStatusInList(list, key, ids, fields)),
    ...ids.map((id) => merging(tickets.detail(id), fields)),
  ]
}

export const useUpdateTicketStatus = () =>
  useWrite({
    ...ticketWrite,
    write: ({
      ticketId,
      status,
      ...reason
    }: { ticketId: string; status: TicketStatus } & TicketVoidDetails) =>
      ticketService.updateTicketStatus(ticketId, status, reason),
    anticipate: ({ ticketId, status, ...reason }) => updateTicketStatusInCaches([ticketId], status, reason),
    onFailed: alertFailure(
      'Error updating ticket status:',
      'Failed to update ticket status. Please try again.',
    ),
  })

/** Without a payment. */
export const useCompleteTicket = () =>
  useWrite({
    ...ticketWrite,
    write: ({ ticketId, completedBy }: { ticketId: string; completedBy: string | null }) =>
      ticketService.completeTicket(ticketId, completedBy),
    anticipate: ({ ticketId }) => updateTicketStatusInCaches([ticketId], 'completed'),
    onFailed: alertFailure('Error completing ticket:', 'Failed to complete ticket. Please try again.'),
  })

export const useScheduleTicket = () =>
  useWrite({
    ...ticketWrite,
    write: ticketService.scheduleTicket,
    anticipate: (ticketId) => updateTicketStatusInCaches([ticketId], 'scheduled'),
    onFailed: alertFailure('Error scheduling ticket:', 'Failed to schedule ticket. Please try again.'),
  })

export const useUnscheduleTicket = () =>
  useWrite({
    ...ticketWrite,
    write: ticketService.unscheduleTicket,
    anticipate: (ticketId) => updateTicketStatusInCaches([ticketId], 'active'),
    onFailed: alertFailure('Error unscheduling ticket:', 'Failed to unschedule ticket. Please try again.'),
  })

async function updateEach({ ticketIds, status }: { ticketIds: readonly string[]; status: TicketStatus }) {
  const outcomes = await Promise.allSettled(
    ticketIds.map((id) => ticketService.updateTicketStatus(id, status)),
  )
  const failures = outcomes.filter((outcome) => outcome.status === 'rejected').length
  if (failures > 0) throw new Error(`Failed to update ${failures} tickets`)
  return outcomes
}

/** Cannot void: that needs a reason. */
export const useBulkUpdateTicketStatus = () =>
  useWrite({
    ...ticketWrite,
    write: updateEach,
    anticipate: ({ ticketIds, status }) => updateTicketStatusInCaches(ticketIds, status),
    onFailed: alertFailure(
      'Error bulk updating ticket status:',
      'Some tickets failed to update. Please try again.',
    ),
  })

/** The kitchen status of a line. The caller tells of a failure. */
export const useUpdateTicketItemStatus = () =>
  useWrite({
    isRepeatable: true,
    write: ({ itemId, status }: { itemId: string; status: TicketLineStatus }) =>
      ticketService.updateTicketItemStatus(itemId, status),
    anticipate: ({ itemId, status }) => [
      ...inEveryList((list) => list.map((ticket) => withLineStatus(ticket, itemId, status))),
      ...inEveryDetail((ticket) => withLineStatus(ticket, itemId, status)),
    ],
    refresh: [tickets.lists(), tickets.details()],
    onFailed: () => invalidate(tickets.lists(), tickets.details()),
  })

// Assignment

interface Assignment {
  ticketId: string
  assignedTo: string | null
  assignedBy?: string | null
  notes?: string | null
}

/** The list of an open sheet may still offer who was dismissed meanwhile. */
const requireReceiver = (id: string) =>
  teamService.requireOnTeam(id).catch((error) => {
    invalidate(teamQueryKeys.members())
    throw error
  })

export const useAssignTicket = () =>
  useWrite({
    ...ticketWrite,
    async write({ ticketId, assignedTo, assignedBy, notes }: Assignment) {
      if (assignedTo) await requireReceiver(assignedTo)
      return ticketService.assignTicket(ticketId, assignedTo, assignedBy, notes)
    },
    onFailed: alertFailure('Error assigning ticket:', 'Failed to assign ticket. Please try again.'),
  })

export const useUnassignTicket = () =>
  useWrite({
    ...ticketWrite,
    write: ({ ticketId, assignedBy }: Pick<Assignment, 'ticketId' | 'assignedBy'>) =>
      ticketService.assignTicket(ticketId, null, assignedBy, 'Ticket unassigned'),
    onFailed: alertFailure('Error unassigning ticket:', 'Failed to unassign ticket. Please try again.'),
  })

/** Tickets that could not be handed over are in the answer; they are no failure. */
export const useTransferOpenOrders = () =>
  useWrite({
    async write(request: TicketTransferRequest) {
      if (request.toMemberId) await requireReceiver(request.toMemberId)
      return ticketService.transferOpenOrders(request)
    },
    refresh: [tickets.all()],
    onFailed: alertFailure(
      'Error transferring open orders:',
      'Failed to hand over open orders. Please try again.',
    ),
  })
