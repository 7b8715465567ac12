import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'

import {
  isMissingView,
  listInventoryDrift,
  listSilentRegisters,
  listSuspectedDuplicates,
  listUnattributedPayments,
  listUnsentSales,
  ROWS_SHOWN,
} from '@/services/domain/reconciliation-service'
import { queryKeys } from '@/services/platform/query-keys'
import { useCurrentLocation } from '@/store/useLocationStore'

export interface Check<Row> {
  status: 'loading' | 'ok' | 'unavailable' | 'error'
  /** Those that are shown: none unless the status is "ok". */
  rows: Row[]
  hasMore: boolean
  error: unknown
}

const RECHECK_MS = 60_000

/** Not cached, and read again every minute: an old answer must not say that it is safe to close. */
function useCheck<Row>(
  name: string,
  list: (locationId: string | null) => Promise<Row[]>,
  isRefreshing: boolean,
) {
  const locationId = useCurrentLocation()?.id ?? null
  const { data, error, isPending, isFetching, refetch } = useQuery({
    queryKey: [...queryKeys.reconciliation(name), locationId],
    queryFn: () => list(locationId),
    gcTime: 0,
    retry: false,
    refetchInterval: RECHECK_MS,
  })
  const failure = isMissingView(error) ? 'unavailable' : 'error'
  const status: Check<Row>['status'] =
    isPending || (isRefreshing && isFetching) ? 'loading' : error ? failure : 'ok'
  const rows = status === 'ok' && data ? data : []
  return { status, rows: rows.slice(0, ROWS_SHOWN), hasMore: rows.length > ROWS_SHOWN, error, refetch }
}

export function useReconciliation() {
  const [isRefreshing, setRefreshing] = useState(false)
  const unsent = useCheck('unsent', listUnsentSales, isRefreshing)
  const unattributed = useCheck('unattributed', listUnattributedPayments, isRefreshing)
  const duplicates = useCheck('duplicates', listSuspectedDuplicates, isRefreshing)
  const drift = useCheck('drift', listInventoryDrift, isRefreshing)
  // Not counted as an issue: a silent register may just be switched off, and nobody could ever clear that.
  const silent = useCheck('silent', listSilentRegisters, isRefreshing)
  const locationId = useCurrentLocation()?.id
  const isElsewhere = (register: { location_id: string | null }) =>
    Boolean(register.location_id) && register.location_id !== locationId
  const checks = [unsent, unattributed, duplicates, drift]
  const issueCount = checks.reduce((sum, { rows }) => sum + rows.length, 0)

  return {
    unsent,
    unattributed,
    duplicates,
    drift,
    silent: { ...silent, rows: silent.rows.filter((register) => !isElsewhere(register)) },
    /** Those of other locations, which close on their own. */
    silentElsewhere: silent.rows.filter(isElsewhere),
    issueCount,
    /** Nothing is found so far. */
    isChecking: issueCount === 0 && [...checks, silent].some(({ status }) => status === 'loading'),
    isClear: issueCount === 0 && silent.status !== 'loading' && checks.every(({ status }) => status === 'ok'),
    /** A silent register may have sales that no check can find. */
    mayLackSales: !silent.rows.every(isElsewhere) || silent.error !== null,
    isRefreshing,
    async refresh(): Promise<void> {
      setRefreshing(true)
      await Promise.allSettled([...checks, silent].map(({ refetch }) => refetch()))
      setRefreshing(false)
    },
  }
}
