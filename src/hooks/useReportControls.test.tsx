/*
 * Runs useReportControls inside a test router and checks what reaches the filter setter, the
 * address and the returned controls. openReports mounts a screen that draws nothing and records
 * its controls, and operateAs puts a role into the team store. Call controls() anew after each
 * act, since an earlier object keeps the values of its own render.
 */
import { aMember, aRole, aSession } from '@test/team'
import { act, screen } from '@testing-library/react-native'
import { renderRouter } from 'expo-router/testing-library'
import { useEffect } from 'react'

import { useTeamStore } from '@/store/useTeamStore'

import { useReportControls } from './useReportControls'

function openReports(initialUrl = '/reports') {
  const setFilter = jest.fn()
  const drawn: ReturnType<typeof useReportControls>[] = []
  function Reports() {
    const controls = useReportControls(setFilter)
    // Without a dependency list the effect runs after every committed render, so the last entry is
    // the newest.
    useEffect(() => void drawn.push(controls))
    return null
  }
  renderRouter({ reports: Reports }, { initialUrl })
  return { setFilter, controls: () => drawn.at(-1)! }
}

function operateAs(name: string) {
  const role = aRole({ name })
  useTeamStore.setState({
    jobRoles: [role],
    currentTeamMember: aMember({ job_role_id: role.id }),
    currentSession: aSession(),
    sessionReadiness: 'ready',
    teamPinValidated: true,
  })
}

// Of the doubled startDate the first counts, which gives one filter from Dec 10 to Dec 11. The
// second range ends before it starts and gives none, yet its flag must leave the address too.
test.each([
  {
    range: 'startDate=2025-12-10&startDate=2020-01-01&endDate=2025-12-11',
    titles: ['Dec 10 - Dec 11, 2025'],
  },
  { range: 'startDate=2025-12-12&endDate=2025-12-11', titles: [] },
])('the hand-over $range is taken out of the address', ({ range, titles }) => {
  const { setFilter } = openReports(`/reports?filterApplied=true&${range}`)
  act(() => void jest.advanceTimersByTime(100))
  expect(setFilter.mock.calls.map(([filter]) => filter.value)).toEqual(titles)
  expect((screen as unknown as { getPathnameWithParams(): string }).getPathnameWithParams()).not.toContain(
    'filterApplied=true',
  )
})

test('a refused selection closes the editor and leaves the filter', () => {
  const { setFilter, controls } = openReports()
  act(() => controls().handleCustomizeReport())
  const backwards = { startDate: '2025-12-11', endDate: '2025-12-10', isAllDay: true }
  act(() => controls().handleApplyCustomFilters({ ...backwards, deviceFilter: 'all', salesScopeType: 'all' }))
  expect(controls().isCustomizing).toBe(false)
  expect(setFilter).not.toHaveBeenCalled()
})

test('the expenses tab closes when a cashier takes over, and stays closed', () => {
  operateAs('Manager')
  const { controls } = openReports()
  act(() => controls().switchTab('expenses'))
  expect(controls().activeTab).toBe('expenses')
  // The role changes beneath a mounted screen, so the hook itself has to leave the tab.
  act(() => operateAs('Cashier'))
  expect(controls().activeTab).toBe('sales')
  act(() => controls().switchTab('expenses'))
  expect(controls().activeTab).toBe('sales')
})
