import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import type { TicketWithItems } from '@/types/ticket'

import { invalidate } from './cache'

const { tickets } = queryKeys

/** The `meta` of a list's query. */
export interface DeviceList extends Record<string, unknown> {
  /** Reads the list from this device alone. */
  readFromDevice: () => Promise<TicketWithItems[]>
}

/**
 * Shows a write in the lists at once, from this device's copies. The lists are then read again, which takes long over a
 * slow line.
 */
export async function showDeviceTickets(): Promise<void> {
  const lists = queryClient.getQueryCache().findAll({ queryKey: tickets.lists(), type: 'active' })
  await Promise.all(
    lists.map(async ({ queryKey, meta, state }) => {
      if (!state.data || !meta?.readFromDevice) return
      queryClient.setQueryData(queryKey, await (meta as DeviceList).readFromDevice())
    }),
  ).catch((error) => console.warn('[tickets] The lists are shown as they were:', error))
  invalidate(tickets.lists(), tickets.details(), tickets.stats())
}
