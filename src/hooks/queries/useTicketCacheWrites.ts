import { useState } from 'react'

import { ticketService } from '@/services/domain/ticket-service'
import { showAlert } from '@/services/platform/device/alert'
import { randomUUID } from '@/services/platform/device/random'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { useLocalTicketPrintGuardStore } from '@/store/useLocalTicketPrintGuardStore'
import { useCurrentLocation } from '@/store/useLocationStore'
import type { SplitTicketInput, TicketWithItems } from '@/types/ticket'
import { reasonOf } from '@/utils/errors'

import { alertFailure, findCachedTicket, inEveryList, invalidate, patchEveryList } from './tickets/cache'
import { updateTicketInList, upsertTicketInList } from './tickets/list-patches'
import {
  type CreatedTicket,
  enrichTicketBundle,
  toCreatedTicket,
  toUpdatedTicket,
  type UpdatedTicket,
} from './tickets/optimistic'
import { useWrite } from './useWrite'

// Writes that change the lines of tickets: the lists show the outcome at once, and are then read again.

const { tickets } = queryKeys

function useListsAndStats() {
  const locationId = useCurrentLocation()?.id
  return { locationId, refresh: [tickets.lists(), tickets.stats(locationId)] }
}

export function useTicketCacheInvalidation() {
  const { refresh } = useListsAndStats()
  return {
    invalidateTicketQueries: () => invalidate(...refresh),
    invalidateTicketsByLocation: (locationId: string) =>
      invalidate(tickets.byStatus('active', locationId), tickets.byStatus('completed', locationId)),
  }
}

// What the cart has stored already: these two write nothing

export function useCreateTicketMutation() {
  const { locationId, refresh } = useListsAndStats()
  return useWrite({
    write: async (input: CreatedTicket) => input,
    anticipate(input) {
      const ticket = toCreatedTicket(input, locationId)
      return inEveryList((list, key) => upsertTicketInList(list, key, ticket))
    },
    refresh,
    onFailed: alertFailure('Error creating ticket:', 'Failed to create ticket. Please try again.'),
  })
}

export function useUpdateTicketMutation() {
  const { locationId, refresh } = useListsAndStats()
  return useWrite({
    write: async (input: UpdatedTicket) => input,
    anticipate: (input) =>
      inEveryList((list, key) =>
        updateTicketInList(list, key, input.ticketId, (entry) => toUpdatedTicket(entry, input, locationId)),
      ),
    refresh,
    onFailed: alertFailure('Error updating ticket:', 'Failed to update ticket. Please try again.'),
  })
}

// Merging and splitting

const replaceInLists = (ticket: TicketWithItems) =>
  patchEveryList((list, key) => updateTicketInList(list, key, ticket.id, () => ticket))

const keepAsDetail = (ticket: TicketWithItems) => queryClient.setQueryData(tickets.detail(ticket.id), ticket)

export function useMergeTickets() {
  return useWrite({
    write: ticketService.mergeTickets,
    isRepeatable: true,
    onDone({ target, source }) {
      const knownTarget = findCachedTicket(target.ticket.id)
      const knownSource = findCachedTicket(source.ticket.id)
      const merged = enrichTicketBundle(target.ticket, target.items, [knownTarget, knownSource])
      replaceInLists(merged)
      replaceInLists(enrichTicketBundle(source.ticket, source.items, [knownSource]))
      keepAsDetail(merged)
    },
    refresh: useListsAndStats().refresh,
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
    onDone({ source, newTicket }) {
      const known = [findCachedTicket(source.ticket.id)]
      const rest = enrichTicketBundle(source.ticket, source.items, known)
      const part = enrichTicketBundle(newTicket.ticket, newTicket.items, known)
      replaceInLists(rest)
      patchEveryList((list, key) => upsertTicketInList(list, key, part))
      keepAsDetail(rest)
      keepAsDetail(part)
    },
    refresh: useListsAndStats().refresh,
    onFailed(error) {
      console.error('Error splitting ticket:', error)
      showAlert('Split Failed', reasonOf(error, 'Failed to split ticket.'))
    },
  })
}
