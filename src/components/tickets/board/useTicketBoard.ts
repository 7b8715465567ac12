import { useEffect } from 'react'

import { useOnlineOrders } from '@/hooks/queries/useOnlineOrders'
import { useTicketsByStatus, useTicketsOnDevice } from '@/hooks/queries/useTickets'
import { useFreshState } from '@/hooks/useFreshState'
import { useIsInFront } from '@/hooks/useIsInFront'
import { useIsOnline } from '@/hooks/useIsOnline'
import { useNow } from '@/hooks/useNow'
import type { TicketSegment } from '@/store/tickets/state'
import { useTicketDisplaySettingsStore } from '@/store/useTicketDisplaySettingsStore'
import { useTicketStore } from '@/store/useTicketStore'
import type { OnlineOrder } from '@/types/online-order'
import type { TicketWithItems } from '@/types/ticket'

import { getOpenRange, getPage, getPeriodRange, listVisibleTickets, type TicketPeriod } from './rules'
import { useViewer } from './useViewer'

export interface BoardFilters {
  ticketPeriod: TicketPeriod
  teamMemberFilterId: string | null
}

const NO_FILTERS: BoardFilters = { ticketPeriod: 'today', teamMemberFilterId: null }

export type BoardEntry = TicketWithItems | OnlineOrder

const setPage = (currentPage: number) => useTicketStore.getState().updatePagination({ currentPage })

function setSegment(segment: TicketSegment) {
  setPage(1)
  useTicketStore.getState().setActiveKitchenStatus(segment)
}

/** The three lists, and the page of them that is shown. Each list follows the network and the other registers itself. */
export function useTicketBoard() {
  const segment = useTicketStore((store) => store.activeKitchenStatus)
  const storedPage = useTicketStore((store) => store.pagination.currentPage)
  const departmentIds = useTicketDisplaySettingsStore((settings) => settings.departmentFilterIds)
  const viewer = useViewer()
  // Each operator starts without filters, since nothing on the board tells of the tickets that are filtered out.
  const [filters, changeFilters] = useFreshState(viewer.memberId, NO_FILTERS)
  const isOnline = useIsOnline()
  const isInFront = useIsInFront()

  const now = useNow()
  const openRange = getOpenRange(filters.ticketPeriod, now)
  const open = useTicketsByStatus('active', openRange, isInFront)
  // A guest who wants to pay does not wait until the backend has answered.
  const openHere = useTicketsOnDevice('active', openRange, open.isPending)
  const completed = useTicketsByStatus('completed', getPeriodRange(filters.ticketPeriod, now), isInFront)
  const orders = useOnlineOrders()
  const openTickets = (open.data ?? openHere.data)?.filter(({ status }) => status === 'active') ?? []
  const completedTickets = completed.data?.filter(({ status }) => status === 'completed') ?? []
  const onlineOrderList = (isOnline && orders.data) || []

  const showsOrders = segment === 'online_orders'
  const tickets = segment === 'open' ? openTickets : completedTickets
  const listed = showsOrders ? onlineOrderList : tickets
  const visible = showsOrders
    ? onlineOrderList
    : listVisibleTickets(tickets, viewer, departmentIds, filters.teamMemberFilterId)
  const { data, isLoading, isError, error, refetch } = { open, completed, online_orders: orders }[segment]

  const looksEmpty = isInFront && listed.length === 0
  const counts = [openTickets.length, completedTickets.length, onlineOrderList.length].join()
  useEffect(() => {
    if (looksEmpty) void refetch({ cancelRefetch: false })
  }, [looksEmpty, refetch, counts])

  async function refreshAllLists() {
    await Promise.all([open.refetch(), completed.refetch(), orders.refetch()])
  }

  function setFilters(changes: Partial<BoardFilters>) {
    changeFilters((previous) => ({ ...previous, ...changes }))
    setPage(1)
  }

  return {
    openTickets,
    completedTickets,
    onlineOrderList,
    refreshAllLists,
    segment,
    setSegment,
    filters,
    setFilters,
    setPage,
    isFiltered:
      !showsOrders &&
      (filters.ticketPeriod === 'yesterday' ||
        Boolean(filters.teamMemberFilterId) ||
        departmentIds.length > 0),
    page: getPage<BoardEntry>(visible, storedPage),
    source: {
      data: listed,
      // A tab that is only just opened is not in front yet.
      isPending: isLoading || !(isInFront || data),
      isError,
      error,
      refetch: refreshAllLists,
    },
  }
}

export type TicketBoard = ReturnType<typeof useTicketBoard>
