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

/** One ticket, in every list that holds it and as a detail. */
export function patchCachedCopies(id: string, change: (ticket: ListedTicket) => ListedTicket): void {
  patchEveryList((list) => list.map((ticket) => (ticket.id === id ? change(ticket) : ticket)))
  queryClient.setQueryData<ListedTicket>(tickets.detail(id), (ticket) => ticket && change(ticket))
}

export function invalidate(...keys: QueryKey[]): void {
  for (const queryKey of keys) void queryClient.invalidateQueries({ queryKey })
}

/**
 * For `onFailed`. A refusal says why in its own words. The lists are read again: a load that the write cancelled would
 * otherwise never come.
 */
export const alertFailure = (logLine: string, text: string) => (error: unknown) => {
  console.error(logLine, error)
  showAlert('Error', error instanceof RefusedError ? error.message : text)
  invalidate(tickets.lists())
}
