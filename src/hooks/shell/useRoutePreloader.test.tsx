import { act, renderHook } from '@testing-library/react-native'

import { signInToShop } from '@test/shop'

import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { useAuthStore } from '@/store/useAuthStore'

import { useRoutePreloader } from './useRoutePreloader'

const complete = { isLoading: false, isComplete: true, progress: 100 }

function mount() {
  const { result } = renderHook(useRoutePreloader)
  const preload = (route: string) => act(() => result.current.preloadForRoute({ route: route as 'pos' }))
  return { result, preload }
}
const cached = (queryKey: readonly unknown[]) =>
  queryClient.getQueriesData({ queryKey }).map(([, rows]) => rows)

beforeAll(() => void jest.spyOn(console, 'log').mockImplementation())
afterAll(() => queryClient.clear())

test("today's tickets are fetched once there is a user, and not again while they are fresh", async () => {
  await signInToShop()
  const { user, setUser } = useAuthStore.getState()
  setUser(null)
  const { result, preload } = mount()
  const { preloadForRoute } = result.current
  await preload('tickets')
  expect([result.current.status, cached(queryKeys.tickets.all())]).toEqual([complete, []])

  act(() => setUser(user))
  expect(result.current.preloadForRoute).not.toBe(preloadForRoute)
  await preload('tickets')
  expect(cached(queryKeys.tickets.all())).toEqual([[], []])

  const requests = jest.spyOn(globalThis, 'fetch')
  await preload('tickets')
  expect(requests).not.toHaveBeenCalled()
})

test('the sale screen gets its items; an unknown area fails in the status alone', async () => {
  const { add, locationId: location_id } = await signInToShop()
  await add('pos_items', { name: 'Soda', price: 1000, location_id })
  const { result, preload } = mount()
  await preload('pos')
  expect(result.current.status).toEqual(complete)
  expect(queryClient.getQueryData(queryKeys.items.list({ includeInactive: false }))).toMatchObject([
    { name: 'Soda' },
  ])

  await preload('garden')
  expect(result.current.status).toEqual({
    isLoading: false,
    isComplete: false,
    progress: 0,
    error: 'Unknown route: garden',
  })
})
