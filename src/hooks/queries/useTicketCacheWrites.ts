import { ticketService } from '@/services/domain/ticket-service'
import { showAlert } from '@/services/platform/device/alert'
import { randomUUID } from '@/services/platform/device/random'
import { useLocalTicketPrintGuardStore } from '@/store/useLocalTicketPrintGuardStore'
import type { SplitTicketInput } from '@/types/ticket'
import { reasonOf } from '@/utils/errors'

import { showDeviceTickets } from './tickets/device-lists'
import { useWrite } from './useWrite'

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
