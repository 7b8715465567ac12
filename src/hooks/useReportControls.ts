/*
 * Keeps the open tab and the state of the range editor for the reports screen, and passes new
 * filters to the given setter. Input from the address, a custom selection or a preset is first
 * turned into a filter or null, and null never reaches the setter. Selections and presets end in
 * install, which closes the editor either way.
 */
import { router, useLocalSearchParams } from 'expo-router'
import { useEffect, useEffectEvent, useState } from 'react'

import { filterFromHandOver, filterFromPreset, filterFromSelection } from '@/services/domain/reports/filter'
import { useTeamStore } from '@/store/useTeamStore'
import type { CustomReportSelection, ReportFilter, ReportPreset, ReportTab } from '@/types/report'

type SetFilter = (filter: ReportFilter) => void

const HANDED_OVER = [
  'filterApplied',
  'startDate',
  'endDate',
  'isAllDay',
  'startTime',
  'endTime',
  'deviceFilter',
]

/** The route that hands a range over needs this long to close. */
const HAND_OVER_ENDS_MS = 100

/** Takes the range that the date-time-filter route has left in the address, once. */
function useFilterHandOver(setFilter: SetFilter): void {
  const params = useLocalSearchParams()
  // A parameter that occurs twice arrives as an array: wrapping and flattening takes its first
  // value, and a missing one gives undefined. The effect can then compare plain strings.
  const [filterApplied, startDate, endDate, isAllDay, startTime, endTime, deviceFilter] = HANDED_OVER.map(
    (name) => [params[name]].flat()[0],
  )
  // The effect calls the latest setter through this, so a new setFilter does not install the same
  // range again.
  const install = useEffectEvent(setFilter)
  useEffect(() => {
    if (filterApplied !== 'true') return
    const filter = filterFromHandOver({ startDate, endDate, isAllDay, startTime, endTime, deviceFilter })
    if (filter) install(filter)
    // Removing the flag runs the effect again, which then stops at its first check. A refused
    // range installs nothing and gives up its flag without the 100 ms wait.
    const timer = setTimeout(
      () => router.setParams({ filterApplied: undefined }),
      filter ? HAND_OVER_ENDS_MS : 0,
    )
    return () => clearTimeout(timer)
  }, [filterApplied, startDate, endDate, isAllDay, startTime, endTime, deviceFilter])
}

/** The tabs of the reports screen, and the three ways in which it gets a new filter. */
export function useReportControls(setFilter: SetFilter) {
  const canAccessAllData = useTeamStore((team) => team.canAccessAllData())
  const [activeTab, setActiveTab] = useState<ReportTab>('sales')
  const [isCustomizing, setCustomizing] = useState(false)
  // Set during rendering, so that an operator who has lost the right is never shown the expenses
  // tab.
  if (activeTab === 'expenses' && !canAccessAllData) setActiveTab('sales')
  useFilterHandOver(setFilter)

  function install(filter: ReportFilter | null): void {
    if (filter) setFilter(filter)
    setCustomizing(false)
  }

  return {
    canAccessAllData,
    activeTab,
    switchTab(tab: ReportTab): void {
      const isRefused = tab === 'expenses' && !canAccessAllData
      if (isRefused) console.log('[Reports] Team member tried to access expenses - redirecting to sales')
      setActiveTab(isRefused ? 'sales' : tab)
    },
    isCustomizing,
    handleCustomizeReport: () => setCustomizing(true),
    closeCustomizeReport: () => setCustomizing(false),
    handleApplyCustomFilters: (selection: CustomReportSelection) => install(filterFromSelection(selection)),
    handlePresetFilterSelect: (preset: ReportPreset) => install(filterFromPreset(preset)),
  }
}
