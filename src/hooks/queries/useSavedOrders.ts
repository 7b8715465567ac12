import { type InfiniteData, skipToken, useInfiniteQuery, useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'

import { useIsOnline } from '@/hooks/useIsOnline'
import { type OrderPage, readOrderLines, readOrderPage } from '@/services/domain/ticket-service/order-history'
import { mayBeOnline } from '@/services/platform/online'
import { queryClient, queryConfigs } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import type { Ticket, TicketStatus } from '@/types/ticket'

import { useCatalogScope } from './catalog-list'

type Pages = InfiniteData<OrderPage, string | undefined>

const firstOf = (data?: Pages) =>
  data && { pages: data.pages.slice(0, 1), pageParams: data.pageParams.slice(0, 1) }

const NOTHING: OrderPage = { orders: [] }

/**
 * The tickets of the current location that the viewer may see, newest first. Not live, and without this device's unsent
 * changes. A list that is opened offline has this device's copies.
 */
export function useSavedOrders(status: TicketStatus, viewer: { seesAll: boolean; memberId?: string }) {
  const memberId = viewer.seesAll ? undefined : viewer.memberId
  const seesSome = viewer.seesAll || Boolean(memberId)
  const { userId, locationId } = useCatalogScope()
  const online = useIsOnline()
  const filter = { userId, locationId, status, memberId }
  const queryKey = queryKeys.savedOrders.list({ ...filter, seesSome })

  async function readPage(ownerId: string, before?: string) {
    if (!seesSome) return NOTHING
    const isOnline = await mayBeOnline()
    // Offline, the few orders on this device must not replace days of history on the screen.
    const shown = queryClient.getQueryData<Pages>(queryKey)?.pages[0]
    if (!isOnline && shown && !shown.isFromDevice) throw new Error('You are offline')
    return readOrderPage({ ...filter, userId: ownerId }, isOnline, before)
  }

  const { data, hasNextPage, isFetching, ...query } = useInfiniteQuery({
    ...queryConfigs.dynamic,
    staleTime: 0,
    // A list that is opened again begins at its first page.
    gcTime: 0,
    queryKey,
    queryFn: userId ? ({ pageParam }) => readPage(userId, pageParam) : skipToken,
    initialPageParam: undefined as string | undefined,
    getNextPageParam: ({ before }) => before,
  })
  const isFromDevice = data?.pages[0]?.isFromDevice ?? false

  const { refetch: reread } = query
  useEffect(() => {
    if (online && isFromDevice) void reread()
  }, [online, isFromDevice, reread])

  /** Reads the first page again, and drops the others: after a long scroll they would take many requests. */
  function refetch() {
    if (online) queryClient.setQueryData(queryKey, firstOf)
    return reread()
  }

  return {
    ...query,
    data: data?.pages.flatMap(({ orders }) => orders),
    isFromDevice,
    refetch,
    loadMore: () => void (online && hasNextPage && !isFetching && query.fetchNextPage()),
  }
}

export function useSavedOrderItems(order: Ticket) {
  const online = useIsOnline()
  return useQuery({
    ...queryConfigs.dynamic,
    queryKey: [...queryKeys.savedOrders.detail(order.id), online],
    queryFn: () => readOrderLines(order, online),
  })
}
