/*
 * Runs the catalog hooks against a backend with one owner, two locations and a small catalog in
 * each. The set-up happens once and its rows are shared, while the current location, the network
 * state and the caches are put back around each test. Hooks read through the app's own
 * `queryClient`, so a test can place rows in the cache and see what a hook makes of them. The bare
 * import stays first, so that its effects are in place before the service modules are evaluated.
 */
import '@test/register-settings'

import { QueryClientProvider } from '@tanstack/react-query'
import { act, renderHook, waitFor } from '@testing-library/react-native'
import { createElement, type ReactNode } from 'react'

import { signUpOwner } from '@test/backend'
import { LocationService } from '@/services/domain/location-service'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { supabase } from '@/services/platform/supabase'
import { useAuthStore } from '@/store/useAuthStore'
import { useLocationStore } from '@/store/useLocationStore'
import { usePOSDataStore } from '@/store/usePOSDataStore'
import type { Location } from '@/types/location'

import { usePreloadedCategories, usePreloadedItems, usePreloadStatus } from './usePreloadedCatalog'
import { pageOf } from './catalog-list'
import { useCategories, useCategoryDetails } from './useCategories'
import { useDepartments } from './useDepartments'
import { useDiscounts } from './useDiscounts'
import { useItems } from './useItems'
import { useUnits } from './useUnits'

const wrapper = ({ children }: { children: ReactNode }) =>
  createElement(QueryClientProvider, { client: queryClient }, children)
const read = <Result>(hook: () => Result) => renderHook(hook, { wrapper }).result

/**
 * Returns the new ids in the order in which the backend gives them back. The callers match them to
 * their rows by position.
 */
const insert = async (table: 'pos_categories' | 'pos_items' | 'pos_variations', rows: object[]) => {
  const { data, error } = await supabase
    .from(table)
    .insert(rows as never)
    .select('id')
  if (error) throw error
  return data.map(({ id }) => id)
}

let userId: string
let harbour: Location
let market: Location
let drinks: string

beforeAll(async () => {
  for (const method of ['log', 'warn'] as const) jest.spyOn(console, method).mockImplementation()
  // The renderer that the testing library uses announces its own end.
  const { error: logError } = console
  // `logError` is taken before the spy is set, so other errors still reach the real console and
  // the mock does not call itself.
  jest.spyOn(console, 'error').mockImplementation((text, ...rest) => {
    if (!String(text).startsWith('react-test-renderer is deprecated')) logError(text, ...rest)
  })
  const { email, password } = await signUpOwner()
  const { data, error } = await supabase.auth.signInWithPassword({ email, password })
  if (error) throw error
  userId = data.user.id
  useAuthStore.getState().setUser(data.user)
  harbour = await LocationService.createLocation({ name: 'Harbour' }, userId)
  market = await LocationService.createLocation({ name: 'Market' }, userId)
  const [drinksId, teasId, fishId] = await insert('pos_categories', [
    { name: 'Drinks', location_id: harbour.id },
    { name: 'Teas', location_id: harbour.id },
    { name: 'Fish', location_id: market.id },
  ])
  drinks = drinksId!
  // A second step, because the id of Drinks is not known until the insert that also creates Teas
  // has returned.
  await supabase.from('pos_categories').update({ parent_id: drinks }).eq('id', teasId!)
  const items = [
    { name: 'Chai', price: 500, category_id: drinks, location_id: harbour.id },
    { name: 'Ugali', price: 900, location_id: harbour.id, category_id: null },
    { name: 'Tilapia', price: 9000, category_id: fishId, location_id: market.id },
  ]
  const itemIds = await insert('pos_items', items)
  // Gives each item one default variation with the item's own price and location, paired by index.
  await insert(
    'pos_variations',
    itemIds.map((item_id, index) => ({
      item_id,
      name: 'Regular',
      price: items[index]!.price,
      is_default: true,
      location_id: items[index]!.location_id,
    })),
  )
})
beforeEach(() => useLocationStore.getState().setCurrentLocation(harbour))
// The query client and the stores outlive a test. Without this, the offline state or the rows of
// one test would leak into the next.
afterEach(() => {
  reportNetworkState({ isConnected: true, isInternetReachable: true })
  queryClient.clear()
  usePOSDataStore.getState().clearDataCache()
})
// The `local` scope ends this session alone.
afterAll(() => supabase.auth.signOut({ scope: 'local' }))

test('every plain list shows the catalog of the current location, and follows it', async () => {
  const lists = read(() => ({
    categories: useCategories().data,
    items: useItems().data,
    drinks: useItems({ categoryId: drinks }).data,
    found: useItems({ searchQuery: ' UGA ' }).data,
    departments: useDepartments().data,
    discounts: useDiscounts().data,
    units: useUnits({ userId }).data,
  }))
  const names = (rows: { name: string }[] | undefined) => rows?.map(({ name }) => name)
  // A list is undefined until its first answer, so this waits for all seven before any is
  // compared.
  await waitFor(() => expect(Object.values(lists.current)).not.toContain(undefined))
  // Teas appears under its parent and not beside it. The search below finds Ugali in spite of the
  // spaces and capitals in ' UGA '.
  expect(lists.current.categories).toMatchObject([{ name: 'Drinks', subcategories: [{ name: 'Teas' }] }])
  expect(names(lists.current.items)).toEqual(['Chai', 'Ugali'])
  expect(names(lists.current.drinks)).toEqual(['Chai'])
  expect(names(lists.current.found)).toEqual(['Ugali'])
  expect([lists.current.departments, lists.current.discounts]).toEqual([[], []])
  expect(lists.current.units!.every((unit) => unit.is_system)).toBe(true)

  // The hooks stay mounted, so the new rows must come from the change of location itself.
  act(() => void useLocationStore.getState().setCurrentLocation(market))
  await waitFor(() => expect(names(lists.current.items)).toEqual(['Tilapia']))
  await waitFor(() => expect(names(lists.current.categories)).toEqual(['Fish']))
})

test('counts and inactive rows come from the services', async () => {
  const categories = read(() => useCategories({ withCounts: true }).data)
  await waitFor(() => expect(categories.current).toHaveLength(2))
  // With counts the list is flat, so Teas is a row of its own. Chai is the one item in Drinks;
  // Ugali has no category and counts nowhere.
  expect(categories.current).toMatchObject([
    { name: 'Drinks', itemCount: 1, subcategoryCount: 1 },
    { name: 'Teas', itemCount: 0, subcategoryCount: 0 },
  ])
})

test('offline, rows already shown are not replaced by an empty copy on the device', async () => {
  // A location with an id that the set-up never created, so the device has no rows for it.
  const elsewhere = { ...harbour, id: '11111111-1111-4111-8111-111111111111' }
  useLocationStore.getState().setCurrentLocation(elsewhere)
  reportNetworkState({ isConnected: false, isInternetReachable: false })
  const shown = [{ id: 'shown', name: 'Shown' }]
  queryClient.setQueryData(
    queryKeys.categories.list({ includeInactive: false, locationId: elsewhere.id }),
    shown,
  )
  // Categories have rows in the cache and items have none. The empty offline answer must therefore
  // leave the first as they are and show the second as an empty list, the rule that
  // `readCatalogList` keeps in its last line.
  const [categories, items] = [read(() => useCategories()), read(() => useItems())]
  await act(() => categories.current.refetch())
  await waitFor(() => expect(items.current.data).toEqual([]))
  expect(categories.current.data).toEqual(shown)
})

test('details are never the plain record that an edit leaves in the cache', async () => {
  // This record has the key of the details but lacks their `category`, `subcategories` and
  // `items`. It is offered both from the cache and as `initialData`, and the hook must pass over
  // it and load.
  queryClient.setQueryData(queryKeys.categories.detail(drinks), { id: drinks, name: 'Drinks' })
  const initialData = queryClient.getQueryData(queryKeys.categories.detail(drinks))
  const details = read(() => useCategoryDetails(drinks, true, { initialData: initialData as never }))
  expect(details.current).toMatchObject({ data: undefined, isLoading: true })
  await waitFor(() => expect(details.current.data).toBeDefined())
  expect(details.current.data).toMatchObject({
    category: { name: 'Drinks' },
    subcategories: [{ name: 'Teas' }],
    items: [{ name: 'Chai' }],
  })
})

test('until the start-up is done a screen shows what is cached, and is loading rather than empty', async () => {
  const key = queryKeys.items.list({ includeInactive: false, locationId: harbour.id })
  queryClient.setQueryData(key, [
    { id: 'chai', name: 'Chai' },
    { id: 'ugali', name: 'Ugali' },
  ])
  const screen = read(() => ({
    items: usePreloadedItems({ searchQuery: 'cha' }),
    categories: usePreloadedCategories(),
    status: usePreloadStatus(),
  }))
  expect(screen.current.items).toMatchObject({ data: [{ name: 'Chai' }], isLoading: false, isCached: true })
  // Nothing is cached for categories and no request runs yet, so `isFetching` is false.
  // `isLoading` must still be true, or the screen would claim an empty catalog.
  expect(screen.current.categories).toMatchObject({ data: [], isLoading: true, isFetching: false })
  expect(screen.current.status).toMatchObject({ items: true, categories: false, allLoaded: false })

  // Marks the start-up as done while the screen is mounted, after which the categories are read
  // from the backend.
  act(() => void usePOSDataStore.getState().setInitialDataLoaded(true))
  await waitFor(() => expect(screen.current.categories.data).toMatchObject([{ name: 'Drinks' }]))
  expect(screen.current.categories.isLoading).toBe(false)
})

// With 40 rows the second page is full and names a third, which is empty and ends the loop. With
// 45 the third page has 5 rows and names no other.
test.each([
  { rows: 40, pages: [20, 20, 0] },
  { rows: 45, pages: [20, 20, 5] },
])('$rows rows come in pages of $pages', ({ rows, pages }) => {
  const all = Array.from({ length: rows }, (_, index) => index)
  const sizes: number[] = []
  for (let page: number | undefined = 0; page !== undefined;) {
    const { rows: shown, nextCursor }: ReturnType<typeof pageOf<number>> = pageOf(all, page)
    sizes.push(shown.length)
    page = nextCursor
  }
  expect(sizes).toEqual(pages)
})
