import { useInfiniteQuery, useQuery } from '@tanstack/react-query'
import { useEffect, useLayoutEffect } from 'react'

import { useAuth } from '@/hooks/useAuth'
import { isLocalPaymentId } from '@/services/domain/payments/local-payment-id'
import { listPaymentParts } from '@/services/domain/transactions/backend-sales'
import {
  findTransaction,
  mergeHistory,
  nextOffsetOf,
  readHistoryPage,
} from '@/services/domain/transactions/history'
import { listWaitingSales } from '@/services/domain/transactions/kept-sales'
import { resolvePaymentTeamMember } from '@/services/domain/transactions/payment-team-member'
import { followChanges } from '@/services/platform/change-feed'
import { appEvents } from '@/services/platform/events'
import { useNetwork } from '@/services/platform/network-handler'
import { isReachableState } from '@/services/platform/online'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { useCurrentLocation } from '@/store/useLocationStore'
import { useEffectiveSession, useEffectiveTeamMember } from '@/store/useTeamStore'
import { useTransactionStore } from '@/store/useTransactionStore'
import type { TransactionRecord } from '@/types/transaction'

const keys = queryKeys.transactions

const { setTransactions, setSelectedTransaction, setPaginationState, setLoadingStates, resetPagination } =
  useTransactionStore.getState()

/** A member at work sees their own sales only. Null for the owner. */
function useOnlyMemberId(): string | null {
  const member = useEffectiveTeamMember()
  return useEffectiveSession()?.is_active && member ? member.id : null
}

/** A load under way may have missed the change. It is not cut short, but followed by another. */
async function rereadAll() {
  const all = { queryKey: keys.all() }
  const reread = () => queryClient.invalidateQueries(all, { cancelRefetch: false })
  if (queryClient.isFetching(all) > 0) await reread()
  await reread()
}

function useTransactionFeed(isWanted: boolean, locationId: string | null) {
  const userId = useAuth().user?.id
  useEffect(() => {
    if (!isWanted || !userId) return
    const filter = `user_id=eq.${userId}`
    return followChanges({
      name: `pos-transactions-${userId}-${locationId ?? 'all'}`,
      tables: [
        { table: 'payments', filter },
        { table: 'payment_items', filter },
        { table: 'payment_parts', filter },
      ],
      onBurst: rereadAll,
    })
  }, [isWanted, userId, locationId])
}

/**
 * Loads the history into `useTransactionStore`. While it is not shown, a sale costs it no request; it is read again
 * whenever it comes into sight, for nothing announces a sale that stays on this device.
 */
export function useTransactions(isShown = true) {
  const online = isReachableState(useNetwork())
  const teamMemberId = useOnlyMemberId()
  const locationId = useCurrentLocation()?.id ?? null
  const searchQuery = useTransactionStore((state) => state.searchQuery)
  const filter = { teamMemberId, searchQuery, online, locationId }

  const history = useInfiniteQuery({
    queryKey: keys.list(filter),
    queryFn: ({ pageParam }) => readHistoryPage(filter, pageParam),
    initialPageParam: 0,
    getNextPageParam: nextOffsetOf,
    staleTime: 120_000,
    gcTime: 300_000,
    enabled: isShown,
  })
  // On their own too: sales wait just when the backend is slow or failing.
  const { data: waiting, refetch: rereadWaiting } = useQuery({
    queryKey: keys.list({ waiting: true, teamMemberId, locationId, online }),
    queryFn: () => (online ? listWaitingSales({ teamMemberId, locationId }) : []),
    enabled: isShown,
  })
  useTransactionFeed(isShown && online, locationId)
  useEffect(() => {
    if (isShown) void queryClient.invalidateQueries({ queryKey: keys.lists() }, { cancelRefetch: false })
  }, [isShown, online, teamMemberId, locationId])

  const {
    data,
    error,
    hasNextPage: hasMore,
    isPending: isLoading,
    isFetchingNextPage: isLoadingMore,
  } = history
  const refreshing = history.isRefetching

  // Before anything is drawn: the next operator gets no glimpse of the last one's sales.
  useLayoutEffect(
    () => () => {
      setTransactions([])
      setSelectedTransaction(null)
    },
    [teamMemberId, locationId],
  )
  useLayoutEffect(() => {
    if (!data && !waiting?.length) return
    const pages = data?.pages ?? []
    setTransactions(mergeHistory(pages, waiting))
    setPaginationState({
      totalCount: pages[0]?.totalCount ?? 0,
      hasMore,
      currentPage: Math.max(0, pages.length - 1),
    })
  }, [data, waiting, hasMore])
  useLayoutEffect(
    () => setLoadingStates({ isLoading, isLoadingMore, refreshing }),
    [isLoading, isLoadingMore, refreshing],
  )

  /** After a re-read that is under way, whose news it would otherwise throw away. */
  async function loadMore() {
    if (refreshing) await history.refetch({ cancelRefetch: false })
    await history.fetchNextPage({ cancelRefetch: false })
  }

  async function refresh() {
    resetPagination()
    await Promise.all([history.refetch(), rereadWaiting()])
  }

  return { isLoading, isLoadingMore, error, hasMore, online, loadMore, refresh }
}

export function useTransactionEvents(): void {
  useEffect(() => {
    const reread = () =>
      void rereadAll().catch((error) =>
        console.error('[useTransactionEvents] Error invalidating queries:', error),
      )
    const events = ['TRANSACTION_CREATED', 'TRANSACTION_UPDATED', 'pos_pending_sync_complete'] as const
    const stops = events.map((event) => appEvents.on(event, reread))
    return () => stops.forEach((stop) => stop())
  }, [])
}

/** The id as an address has it. */
export function useTransaction(id = '') {
  const teamMemberId = useOnlyMemberId()
  return useQuery({
    queryKey: [...keys.detail(id), { teamMemberId }],
    queryFn: () => findTransaction(id, teamMemberId),
    staleTime: 300_000,
  })
}

/** Who took the payment; looked up when the record does not say. */
export function useServedBy({ teamMember, team_member_id, shift_log_id }: TransactionRecord) {
  const online = isReachableState(useNetwork())
  const { data } = useQuery({
    queryKey: [...keys.all(), 'member', { team_member_id, shift_log_id, online }],
    queryFn: () => resolvePaymentTeamMember({ team_member_id, shift_log_id }, online),
    enabled: !teamMember && Boolean(team_member_id || shift_log_id),
  })
  return teamMember ?? data
}

/** The parts of a split payment. Only the backend has them: none while they cannot be read. */
export function usePaymentParts({ id, parts }: TransactionRecord) {
  const { data = [] } = useQuery({
    queryKey: [...keys.detail(id), 'parts'],
    queryFn: () => listPaymentParts(id),
    enabled: !parts?.length && !isLocalPaymentId(id),
    // They are written with their payment and never change.
    staleTime: ({ state }) => (state.data ? 'static' : 0),
  })
  return parts?.length ? parts : data
}
