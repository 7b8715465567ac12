import { useEffect, useMemo, useState, useSyncExternalStore } from 'react'

import { businessDaysOf, filterFromPreset } from '@/services/domain/reports/filter'
import { createLiveReport, stateBeforeLoad } from '@/services/domain/reports/live-report'
import { listScopeOptions } from '@/services/domain/reports/scope-options'
import { useAuthStore } from '@/store/useAuthStore'
import { useCurrentLocation, useCurrentPlaceName, useLocations } from '@/store/useLocationStore'
import { useTeamStore } from '@/store/useTeamStore'
import type { ReportAudience, ReportFilter } from '@/types/report'

/** Null while nobody is at the register who may see anything. */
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
 * The report for whoever is at the register. It lives as long as its screen, outside the query cache. While the
 * screen is not `inFront`, a sale costs nothing here; on its return the report is read again beneath its figures.
 */
export function useReport(inFront = true) {
  const audience = useAudience()
  const [held, setHeld] = useState(() => reportFor(audience, filterFromPreset('today')))
  const { live, blank } = held
  const state = useSyncExternalStore(
    live?.store.subscribe ?? neverChanges,
    () => live?.store.getState() ?? blank,
  )
  // Not in an effect: the next operator must not see the last one's figures, not even for a frame.
  if (held.audience !== audience) setHeld(reportFor(audience, state.filter))

  useEffect(() => (inFront ? live?.follow() : undefined), [live, inFront])

  const { rows, ...shown } = state
  const locationId = audience?.locationId ?? null
  const scopeOptions = useMemo(() => listScopeOptions(rows, locationId), [rows, locationId])
  return {
    ...shown,
    ...scopeOptions,
    locationName: audience?.locationName,
    /** False until a load has come through: the figures say nothing yet, though they read zero. */
    isLoaded: rows !== null,
    /** Of the location, whatever their dates. */
    hasExpenses: (rows?.expenses.length ?? 0) > 0,
    setFilter(filter: ReportFilter): void {
      if (live) void live.setFilter(filter)
      else setHeld(reportFor(null, filter))
    },
    refresh: async () => live?.refresh(),
  }
}
