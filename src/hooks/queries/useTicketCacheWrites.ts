import { useState } from 'react'

import { ticketService } from '@/services/domain/ticket-service'
import { showAlert } from '@/services/platform/device/alert'
import { randomUUID } from '@/services/platform/device/random'
import { useLocalTicketPrintGuardStore } from '@/store/useLocalTicketPrintGuardStore'
import type { SplitTicketInput } from '@/types/ticket'
import { reasonOf } from '@/utils/errors'

import { showKnownTickets } from './tickets/known-lists'
import { useWrite } from './useWrite'

export function useMergeTickets() {
  return useWrite({
    write: ticketService.mergeTickets,
    isRepeatable: true,
    onDone: () => void showKnownTickets(),
    onFailed(error) {
      console.error('Error merging tickets:', error)
      showAlert('Merge Failed', reasonOf(error, 'Failed to merge tickets.'))
    },
  })
}

/**
 * A split that seems to have failed may have been made. So it keeps the id of its new ticket until it has succeeded:
 * through the repeats, and when it is asked for again.
 */
function createSplitter() {
  const unanswered = new Map<string, string>()
  return async (input: Omit<SplitTicketInput, 'newTicketId'>) => {
    const action = JSON.stringify([input.ticketId, input.moves])
    const newTicketId = unanswered.get(action) ?? randomUUID()
    unanswered.set(action, newTicketId)
    // Or it would be announced, and printed for the kitchen again, as one that has arrived.
    useLocalTicketPrintGuardStore.getState().addLocalTicketId(newTicketId)
    const answer = await ticketService.splitTicket({ ...input, newTicketId })
    unanswered.delete(action)
    return answer
  }
}

export function useSplitTicket() {
  const [split] = useState(createSplitter)
  return useWrite({
    write: split,
    isRepeatable: true,
    onDone: () => void showKnownTickets(),
    onFailed(error) {
      console.error('Error splitting ticket:', error)
      showAlert('Split Failed', reasonOf(error, 'Failed to split ticket.'))
    },
  })
}
