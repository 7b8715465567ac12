import { useEffect, useMemo, useState, useSyncExternalStore } from 'react'

import { businessDaysOf, filterFromPreset } from '@/services/domain/reports/filter'
import { createLiveReport, stateBeforeLoad } from '@/services/domain/reports/live-report'
import { listScopeOptions } from '@/services/domain/reports/scope-options'
import { useAuthStore } from '@/store/useAuthStore'
import { useCurrentLocation, useCurrentPlaceName, useLocations } from '@/store/useLocationStore'
import { useTeamStore } from '@/store/useTeamStore'
import type { ReportAudience, ReportFilter } from '@/types/report'

/** Null while the register has no operator who may see a report. */
function useAudience(): ReportAudience | null {
  const userId = useAuthStore((state) => state.user?.id)
  const { id: locationId = null, report_day_cutoff, report_timezone } = useCurrentLocation() ?? {}
  const placeName = useCurrentPlaceName()
  const locationName = useLocations().length > 1 && placeName ? placeName : undefined
  const onlyMemberId = useTeamStore((team) =>
    team.canAccessAllData() ? null : team.getEffectiveTeamMember()?.id,
  )
  return useMemo(() => {
    if (!userId || onlyMemberId === undefined) return null
    const days = businessDaysOf({ report_day_cutoff, report_timezone })
    return { userId, locationId, locationName, onlyMemberId, ...days }
  }, [userId, locationId, locationName, onlyMemberId, report_day_cutoff, report_timezone])
}

const reportFor = (audience: ReportAudience | null, filter: ReportFilter) => ({
  audience,
  live: audience && createLiveReport(audience, filter),
  blank: stateBeforeLoad(filter),
})

const neverChanges = () => () => undefined

/**
 * The report for whoever is at the register. It lives as long as its screen, outside the query cache. While the screen
 * is not `inFront`, it is not updated. On its return it shows the old figures until it has been read again.
 */
export function useReport(inFront = true) {
  const audience = useAudience()
  const [current, setCurrent] = useState(() => reportFor(audience, filterFromPreset('today')))
  const { live, blank } = current
  const state = useSyncExternalStore(
    live?.store.subscribe ?? neverChanges,
    () => live?.store.getState() ?? blank,
  )
  // Not in an effect: the next operator must not see the last one's figures, not even for a frame.
  if (current.audience !== audience) setCurrent(reportFor(audience, state.filter))

  useEffect(() => (inFront ? live?.follow() : undefined), [live, inFront])

  const { rows, ...shown } = state
  const locationId = audience?.locationId ?? null
  const scopeOptions = useMemo(() => listScopeOptions(rows, locationId), [rows, locationId])
  return {
    ...shown,
    ...scopeOptions,
    locationName: audience?.locationName,
    /** False until a load has succeeded: the figures are zero until then, and mean nothing. */
    isLoaded: rows !== null,
    /** Whether the location has any, whatever their dates. */
    hasExpenses: (rows?.expenses.length ?? 0) > 0,
    setFilter(filter: ReportFilter): void {
      if (live) void live.setFilter(filter)
      else setCurrent(reportFor(null, filter))
    },
    refresh: async () => live?.refresh(),
  }
}
