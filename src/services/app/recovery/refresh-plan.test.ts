import '@test/register-settings'

import { QueryObserver } from '@tanstack/react-query'

import { appEvents } from '@/services/platform/events'
import { queryClient } from '@/services/platform/query-client'
import { usePOSDataStore } from '@/store/usePOSDataStore'

import { isAppRefreshPlanInFlight, runAppRefreshPlan } from './refresh-plan'

const plan = { source: 'resume', userId: 'asha', refreshData: async () => ({ success: true }) } as const

beforeEach(() => usePOSDataStore.getState().clearDataCache())
afterEach(() => {
  jest.restoreAllMocks()
  queryClient.clear()
})

test.each([
  { age: null, reads: 1 },
  { age: 299_999, reads: 0 },
  { age: 300_000, reads: 1 },
])('two plans at once read a catalog aged $age ms $reads times', async ({ age, reads }) => {
  const now = Date.now()
  jest.spyOn(Date, 'now').mockReturnValue(now)
  if (age) usePOSDataStore.setState({ lastItemsSync: now, lastUnitsSync: now - age })
  const refreshData = jest.fn(plan.refreshData)
  const completed = jest.fn()
  appEvents.on('app_refresh_plan_complete', completed)
  const plans = [runAppRefreshPlan({ ...plan, refreshData }), runAppRefreshPlan({ ...plan, refreshData })]
  expect(isAppRefreshPlanInFlight()).toBe(true)
  expect(await Promise.all(plans)).toMatchObject([{ success: true }, { success: true }])
  expect(refreshData).toHaveBeenCalledTimes(reads)
  expect(completed.mock.calls).toMatchObject([[{ catalogRefreshed: reads > 0 }]])
})

test.each([
  { refreshData: async () => ({ success: false, error: 'No connection' }), error: 'No connection' },
  { refreshData: async () => ({ success: false }), error: 'Application data refresh failed' },
  { refreshData: () => Promise.reject(null), error: 'Application refresh failed' },
])('a failure is an answer: $error', async ({ refreshData, error }) => {
  expect(await runAppRefreshPlan({ ...plan, refreshData })).toEqual({
    success: false,
    source: 'resume',
    error,
  })
})

test('what is on the screen is read again in order; the catalog lists are left to the one read', async () => {
  const read: string[] = []
  for (const queryKey of [['team'], ['items'], ['profile', 'asha'], ['tickets', 'list']]) {
    const queryFn = async () => read.push(queryKey[0]!)
    new QueryObserver(queryClient, { queryKey, queryFn, initialData: 0, refetchOnMount: false }).subscribe(
      () => {},
    )
  }
  queryClient.setQueryData(['transactions'], [])
  await runAppRefreshPlan(plan)
  expect(read).toEqual(['tickets', 'profile', 'team'])
  expect(queryClient.getQueryState(['transactions'])?.isInvalidated).toBe(true)
})
