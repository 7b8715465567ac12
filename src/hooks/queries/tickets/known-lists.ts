import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import type { TicketWithItems } from '@/types/ticket'

import { invalidate } from './cache'

const { tickets } = queryKeys

/** What a list's query says of itself. */
export interface KnownList extends Record<string, unknown> {
  /** From this device alone. */
  readKnown: () => Promise<TicketWithItems[]>
}

/**
 * After a write, which this device has noted too: shows the lists as it knows them, and has them read again. Over a slow line
 * that takes long.
 */
export async function showKnownTickets(): Promise<void> {
  const lists = queryClient.getQueryCache().findAll({ queryKey: tickets.lists(), type: 'active' })
  await Promise.all(
    lists.map(async ({ queryKey, meta, state }) => {
      if (!state.data || !meta?.readKnown) return
      queryClient.setQueryData(queryKey, await (meta as KnownList).readKnown())
    }),
  ).catch((error) => console.warn('[tickets] The lists are shown as they were:', error))
  invalidate(tickets.lists(), tickets.details(), tickets.stats())
}
