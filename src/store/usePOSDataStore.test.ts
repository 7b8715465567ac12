import { kvStorage } from '@/services/platform/kv-storage'

import { usePOSDataStore } from './usePOSDataStore'

const minutes = (count: number) => count * 60_000

afterEach(() => usePOSDataStore.getState().clearDataCache())

test.each([
  { age: null, freshness: 'expired', refresh: true },
  { age: 4, freshness: 'fresh', refresh: false },
  { age: 7, freshness: 'stale', refresh: false },
  { age: 11, freshness: 'expired', refresh: true },
])('items read $age minutes ago are $freshness', ({ age, freshness, refresh }) => {
  usePOSDataStore.setState({ lastItemsSync: age && Date.now() - minutes(age) })
  const { getDataFreshness, shouldRefreshData } = usePOSDataStore.getState()
  expect(getDataFreshness('items')).toBe(freshness)
  expect(shouldRefreshData('items')).toBe(refresh)
})

test('a restart remembers what was loaded and when, but loads it again', async () => {
  const { setItemsCount, updateLastSync, setInitialDataLoaded } = usePOSDataStore.getState()
  setItemsCount(12)
  updateLastSync('discounts')
  setInitialDataLoaded(true)
  const { lastDiscountsSync } = usePOSDataStore.getState()
  const stored = kvStorage.getString('pos-data-cache')!
  expect(JSON.parse(stored)).toMatchObject({ version: 2, state: { itemsCount: 12, lastDiscountsSync } })

  usePOSDataStore.getState().clearDataCache()
  kvStorage.setString('pos-data-cache', stored)
  await usePOSDataStore.persist.rehydrate()
  expect(usePOSDataStore.getState()).toMatchObject({
    itemsCount: 12,
    lastDiscountsSync,
    isInitialDataLoaded: false,
  })
})
