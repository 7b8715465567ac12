import { type InfiniteData, type Query, useInfiniteQuery, useQuery } from '@tanstack/react-query'
import { useEffect, useLayoutEffect } from 'react'

import { useAuth } from '@/hooks/useAuth'
import { isLocalPaymentId } from '@/services/domain/payments/local-payment-id'
import { listPaymentParts } from '@/services/domain/transactions/backend-sales'
import {
  findTransaction,
  type HistoryFilter,
  type HistoryPage,
  mergeHistory,
  nextOffsetOf,
  readHistoryPage,
} from '@/services/domain/transactions/history'
import { readChanges, withChanges } from '@/services/domain/transactions/history-changes'
import { listWaitingSales } from '@/services/domain/transactions/device-sales'
import { resolvePaymentTeamMember } from '@/services/domain/transactions/payment-team-member'
import { followChanges, type RowChange } from '@/services/platform/change-feed'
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

type History = InfiniteData<HistoryPage, number>
type News = Parameters<typeof readChanges>[2]

const filterOf = ({ queryKey }: Query) => queryKey[2] as HistoryFilter & { waiting?: true }
const isOfBackend = (query: Query) => filterOf(query).online && !filterOf(query).waiting

/** Waits for a load under way, whose answer would overwrite any change made before. */
const untilIdle = (query: Query) =>
  new Promise<void>((resolve) => {
    const isIdle = () => query.state.fetchStatus !== 'fetching'
    if (isIdle()) return resolve()
    const stop = queryClient.getQueryCache().subscribe((event) => {
      if (event.query !== query || !(event.type === 'removed' || isIdle())) return
      stop()
      resolve()
    })
  })

/** Reads only the sales that have changed, however many pages the list has. */
async function renewList(query: Query, news: News) {
  await untilIdle(query)
  const data = query.state.data as History | undefined
  // After a failure the list itself is read again, which shows its error.
  const changes = data && (await readChanges(filterOf(query), data.pages, news).catch(() => null))
  if (!changes) return queryClient.invalidateQueries({ queryKey: query.queryKey, exact: true })
  await untilIdle(query)
  queryClient.setQueryData<History>(
    query.queryKey,
    (now) => now && { ...now, pages: withChanges(now.pages, changes) },
  )
}

let renewing = Promise.resolve()

async function renewSales({ ids, mayHaveMissed }: News): Promise<void> {
  const news = { ids: ids.filter((id) => !isLocalPaymentId(id)), mayHaveMissed }
  const isConcerned = ({ queryKey }: Query) => {
    const id = Number(queryKey[2])
    return mayHaveMissed || isLocalPaymentId(id) || news.ids.includes(id)
  }
  const lists = { queryKey: keys.lists() }
  const renewLists = async () => {
    const shown = queryClient.getQueryCache().findAll({ ...lists, type: 'active', predicate: isOfBackend })
    await Promise.all(shown.map((query) => renewList(query, news)))
  }
  // One after the other, so that no older answer replaces a newer one. Lists from this device need not wait.
  renewing = renewing
    .then(renewLists)
    .catch((error) => console.warn('[useTransactions] The history could not be renewed:', error))
  await Promise.all([
    renewing,
    queryClient.invalidateQueries({ ...lists, predicate: (query) => !isOfBackend(query) }),
    queryClient.invalidateQueries({ queryKey: keys.details(), predicate: isConcerned }),
  ])
}

/** Lines and parts name their payment. */
const paymentIdOf = ({ table, ...change }: RowChange): number[] => {
  const row = { ...change.old, ...change.new } as Record<string, unknown>
  const id = Number(table === 'payments' ? row.id : row.payment_id)
  return id ? [id] : []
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
      onBurst: ({ changes, mayHaveMissed }) =>
        renewSales({ ids: [...new Set(changes.flatMap(paymentIdOf))], mayHaveMissed }),
    })
  }, [isWanted, userId, locationId])
}

/**
 * Loads the history into `useTransactionStore`. While it is not shown, a sale costs no request. It is read again
 * whenever it is shown, since no feed tells of sales that were not sent yet.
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
    // `renewSales` keeps it up to date: a plain re-read would fetch every page.
    staleTime: Infinity,
    gcTime: 300_000,
    enabled: isShown,
  })
  // Unsent sales have a query of their own: they must show even while the backend is slow or failing.
  const { data: waiting, refetch: rereadWaiting } = useQuery({
    queryKey: keys.list({ waiting: true, teamMemberId, locationId, online }),
    queryFn: () => (online ? listWaitingSales({ teamMemberId, locationId }) : []),
    enabled: isShown,
  })
  useTransactionFeed(isShown && online, locationId)
  useEffect(() => {
    if (isShown) void renewSales({ ids: [], mayHaveMissed: true })
  }, [isShown, online, teamMemberId, locationId, searchQuery])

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

  /** Waits for a re-read under way, whose answer would otherwise be thrown away. */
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
    const renew = ({ paymentId }: { paymentId: number }) =>
      void renewSales({ ids: [paymentId], mayHaveMissed: false })
    const stops = [
      appEvents.on('TRANSACTION_CREATED', renew),
      appEvents.on('TRANSACTION_UPDATED', renew),
      appEvents.on('pos_pending_sync_complete', () => void renewSales({ ids: [], mayHaveMissed: true })),
    ]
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
