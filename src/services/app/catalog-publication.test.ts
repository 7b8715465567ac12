import '@test/register-settings'

import { aCategory, anItem, aSnapshot } from '@test/catalog'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { useAuthStore } from '@/store/useAuthStore'
import { useLocationStore } from '@/store/useLocationStore'
import { usePOSDataStore } from '@/store/usePOSDataStore'
import type { Discount, Unit } from '@/types/catalog'
import type { CatalogGeneration, CatalogSnapshot } from '@/types/catalog-snapshot'

import { publishCatalogSnapshot } from './catalog-publication'

const userId = 'owner'
const locationId = 'shop'

const publish = (over: Partial<CatalogSnapshot>) =>
  publishCatalogSnapshot({
    generation: { generation: 'next', itemCount: 7, validatedAt: 'never' } as CatalogGeneration,
    snapshot: aSnapshot({ userId, locationId, ...over }),
  })

beforeEach(() => {
  useAuthStore.setState({ user: { id: userId } as never })
  useLocationStore.setState({ currentLocation: { id: locationId } as never })
})
afterEach(() => queryClient.clear())

test('every list that was asked for shows its share of the new items', () => {
  const inactive = anItem({ name: 'Old', is_active: false })
  const chai = anItem({ name: 'Chai', category_id: 'drinks' })
  const ugali = anItem({ name: 'Ugali' })
  const { lists, list, detail } = queryKeys.items
  const cases = [
    { key: list({ includeInactive: false, locationId }), items: [chai, ugali] },
    { key: list({ categoryId: 'drinks', includeInactive: false, locationId }), items: [chai] },
    { key: list({ categoryId: 'empty', locationId }), items: [] },
    { key: list({ includeInactive: true, locationId }), items: [chai, ugali, inactive] },
    { key: list({ includeInactive: false, searchQuery: 'uga', locationId }), items: [ugali] },
    { key: list({ includeInactive: false, locationId: 'elsewhere' }), items: [inactive] },
    { key: list({ includeInactive: false, infinite: true, locationId }), items: [inactive] },
    { key: detail(chai.id), items: chai },
  ]
  for (const { key } of cases) queryClient.setQueryData(key, [inactive])
  publish({ items: [chai, ugali] })
  for (const { key, items } of cases) expect([key, queryClient.getQueryData(key)]).toEqual([key, items])
  expect(queryClient.getQueriesData({ queryKey: lists() })).toHaveLength(7)
})

test('categories come as a tree, discounts as they are shown', () => {
  const [drinks, teas, green, strayed] = [
    aCategory({ id: 'drinks' }),
    aCategory({ id: 'teas', parent_id: 'drinks' }),
    aCategory({ id: 'green', parent_id: 'teas' }),
    aCategory({ id: 'strayed', parent_id: 'gone' }),
  ]
  const own = { id: 'cup', is_system: false } as Unit
  const shared = { id: 'kg', is_system: true } as Unit
  const staff = { id: 'staff', type: 'percentage', amount: 12.5 } as Discount
  publish({ categories: [teas, drinks, green, strayed], units: [own, shared], discounts: [staff] })

  const tree = [
    { id: 'drinks', subcategories: [{ id: 'teas', subcategories: [{ id: 'green', subcategories: [] }] }] },
    { id: 'strayed' },
  ]
  const here = { includeInactive: false, locationId }
  expect(queryClient.getQueryData(queryKeys.categories.list(here))).toMatchObject(tree)
  expect(queryClient.getQueryData(queryKeys.categories.hierarchy(locationId))).toMatchObject(tree)
  expect(queryClient.getQueryData(queryKeys.departments.list(here))).toEqual([])
  const units = queryKeys.units.list({ userId, includeInactive: false })
  expect(queryClient.getQueryData(units)).toEqual([own, shared])
  expect(queryClient.getQueryData(queryKeys.units.system())).toEqual([shared])
  const discounts = [{ id: 'staff', displayValue: '12.5%' }]
  expect(queryClient.getQueryData(queryKeys.discounts.active(locationId))).toMatchObject(discounts)
  const { activeCategories, activeDiscounts, systemUnits, ...store } = usePOSDataStore.getState()
  expect({ activeCategories, activeDiscounts, systemUnits }).toMatchObject({
    activeCategories: tree,
    activeDiscounts: discounts,
    systemUnits: [shared],
  })
  expect(store).toMatchObject({ catalogGeneration: 'next', itemsCount: 7, isInitialDataLoaded: true })
  expect(store.getDataFreshness('items')).toBe('fresh')
})
