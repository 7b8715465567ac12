import { ticketService } from '@/services/domain/ticket-service'
import { showAlert } from '@/services/platform/device/alert'
import { randomUUID } from '@/services/platform/device/random'
import { queryKeys } from '@/services/platform/query-keys'
import { useLocalTicketPrintGuardStore } from '@/store/useLocalTicketPrintGuardStore'
import { useCurrentLocation } from '@/store/useLocationStore'
import type { SplitTicketInput, TicketSaveInput } from '@/types/ticket'
import { reasonOf } from '@/utils/errors'

import { invalidate } from './tickets/cache'
import { showDeviceTickets } from './tickets/device-lists'
import { useWrite } from './useWrite'

const { tickets } = queryKeys

interface StoredTicket extends Partial<TicketSaveInput> {
  ticketId: string
  createdByName?: string | null
  assignedToName?: string | null
}

/** For a ticket that this device has just stored: when this ends, the lists show it. The answer is the input. */
export const useCreateTicketMutation = () =>
  useWrite({ write: (ticket: StoredTicket) => showDeviceTickets().then(() => ticket) })

export const useUpdateTicketMutation = useCreateTicketMutation

export function useTicketCacheInvalidation() {
  const currentId = useCurrentLocation()?.id
  return {
    invalidateTicketQueries: () => invalidate(tickets.lists(), tickets.stats(currentId)),
    invalidateTicketsByLocation: (locationId: string) =>
      invalidate(tickets.byStatus('active', locationId), tickets.byStatus('completed', locationId)),
  }
}

export function useMergeTickets() {
  return useWrite({
    write: ticketService.mergeTickets,
    onDone: () => void showDeviceTickets(),
    onFailed(error) {
      console.error('Error merging tickets:', error)
      showAlert('Merge Failed', reasonOf(error, 'Failed to merge tickets.'))
    },
  })
}

function split(input: Omit<SplitTicketInput, 'newTicketId'>) {
  const newTicketId = randomUUID()
  // Otherwise it would be announced and printed for the kitchen again, as a ticket of another register.
  useLocalTicketPrintGuardStore.getState().addLocalTicketId(newTicketId)
  return ticketService.splitTicket({ ...input, newTicketId })
}

export function useSplitTicket() {
  return useWrite({
    write: split,
    onDone: () => void showDeviceTickets(),
    onFailed(error) {
      console.error('Error splitting ticket:', error)
      showAlert('Split Failed', reasonOf(error, 'Failed to split ticket.'))
    },
  })
}
