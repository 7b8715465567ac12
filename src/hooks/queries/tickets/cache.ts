import type { QueryKey } from '@tanstack/react-query'

import type { Anticipation } from '@/hooks/queries/useWrite'
import { showAlert } from '@/services/platform/device/alert'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import type { ListedTicket } from '@/types/ticket'
import { RefusedError } from '@/utils/errors'

type ListPatch = (list: ListedTicket[], key: QueryKey) => ListedTicket[]

const { tickets } = queryKeys

const cachedLists = () => queryClient.getQueriesData<ListedTicket[]>({ queryKey: tickets.lists() })

/** For `anticipate`, which also cancels the lists' loads. */
export const inEveryList = (patch: ListPatch): Anticipation[] =>
  cachedLists().map(([key]) => ({ key, change: (list: ListedTicket[]) => patch(list, key) }))

export const inEveryDetail = (change: (ticket: ListedTicket) => ListedTicket): Anticipation[] =>
  queryClient.getQueriesData({ queryKey: tickets.details() }).map(([key]) => ({ key, change }))

export function patchEveryList(patch: ListPatch): void {
  for (const [key, list] of cachedLists()) if (list) queryClient.setQueryData(key, patch(list, key))
}

/** Changes one ticket in every list and in its detail. */
export function patchCachedCopies(id: string, change: (ticket: ListedTicket) => ListedTicket): void {
  patchEveryList((list) => list.map((ticket) => (ticket.id === id ? change(ticket) : ticket)))
  queryClient.setQueryData<ListedTicket>(tickets.detail(id), (ticket) => ticket && change(ticket))
}

export function invalidate(...keys: QueryKey[]): void {
  for (const queryKey of keys) void queryClient.invalidateQueries({ queryKey })
}

/**
 * For `onFailed`. Shows a refusal in its own words, and reads the lists again: the write has cancelled loads that were
 * under way.
 */
export const alertFailure = (logLine: string, text: string) => (error: unknown) => {
  console.error(logLine, error)
  showAlert('Error', error instanceof RefusedError ? error.message : text)
  invalidate(tickets.lists())
}
