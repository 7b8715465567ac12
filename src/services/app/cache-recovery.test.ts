/*
 * Signs in to a test shop, puts a cashier to work and checks what invalidateLocationScopedCaches
 * leaves in the clock sessions, the stores and the query cache. The two cases differ only in
 * whether the team store still holds its current session when the call is made.
 */
import { signInToShop, workAs } from '@test/shop'
import { until } from '@test/until'

import { queryClient } from '@/services/platform/query-client'
import { usePOSDataStore } from '@/store/usePOSDataStore'
import { useTeamStore } from '@/store/useTeamStore'

import { invalidateLocationScopedCaches } from './cache-recovery'

afterAll(() => queryClient.clear())

test.each([
  { why: "the operator's location is clocked out", knowsLocation: true, openClocks: 0 },
  { why: 'without a location nobody is clocked out', knowsLocation: false, openClocks: 1 },
])('before a change of location its data goes; $why', async ({ knowsLocation, openClocks }) => {
  for (const level of ['log', 'warn'] as const) jest.spyOn(console, level).mockImplementation()
  const { userId, read } = await signInToShop()
  const { id: team_member_id } = await workAs('cashier')
  const readOpenClocks = () => read('clock_sessions', { team_member_id, is_active: true })
  // Waits until the open clock can be read. Otherwise a count of zero at the end could pass
  // although nothing was clocked out.
  await until(async () => (await readOpenClocks()).length > 0)
  // Without its session the call finds no location, so the one open clock stays open.
  if (!knowsLocation) useTeamStore.getState().setCurrentSession(null)
  // Of these three roots only "unrelated" may survive.
  for (const root of ['tickets', 'saved_orders', 'unrelated']) queryClient.setQueryData([root], [])

  await invalidateLocationScopedCaches({
    queryClient,
    userId,
    clearTeamData: true,
    clockOutActiveSessions: true,
  })
  expect(await readOpenClocks()).toHaveLength(openClocks)
  expect(useTeamStore.getState().teamMembers).toEqual([])
  expect(usePOSDataStore.getState().isInitialDataLoaded).toBe(false)
  const remaining = queryClient.getQueriesData({}).map(([queryKey]) => queryKey)
  // The system's units and the account's options are the same at every location.
  expect(remaining).toEqual([
    ['units', { userId: 'system' }, { system: true }],
    ['modifiers', 'list', { itemIdsWithModifiers: true }],
    ['unrelated'],
  ])
})
