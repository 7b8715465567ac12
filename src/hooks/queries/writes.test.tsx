/*
 * Runs the write hooks against the test backend and checks what they leave in the query cache.
 * Most tests fill cached lists by hand, write through `mutateAsync` and compare the lists
 * afterwards, so they show whether a hook updates the lists by itself. Others refuse requests to
 * see a change taken back or reported as failed. The last group closes a screen before the write
 * and opens it again, to see what the cache offers then.
 */
import { QueryClientProvider } from '@tanstack/react-query'
import { act, renderHook, screen, waitFor } from '@testing-library/react-native'
import { type ReactNode, useEffect } from 'react'

import { failNext } from '@test/owner-session'
import { renderScreen } from '@test/render-screen'
import { signInToShop } from '@test/shop'

import { createModifierGroup, setItemModifierGroups } from '@/services/domain/modifier-service/changes'
import { findLocalItem } from '@/services/domain/pos-service/items'
import { queryClient } from '@/services/platform/query-client'
import { changesBetween } from '@/utils/changes'
import { queryKeys } from '@/services/platform/query-keys'
import type { Discount } from '@/types/catalog'

import {
  useBulkUpdateItemCategory,
  useCreateCategory,
  useRemoveCategory,
  useUpdateCategory,
} from './useCategoryWrites'
import { useUpdateCustomer } from './useCustomerWrites'
import { useCreateDepartment, useDeleteDepartment } from './useDepartmentWrites'
import { useCreateDiscount, useDeleteDiscount, useUpdateDiscount } from './useDiscountWrites'
import { useDeleteFloor, useUpdateFloor } from './useFloors'
import { useCreateItem, useDeleteItem } from './useItemWrites'
import { useModifierGroupsForItem } from './useModifiers'
import { useUpdateModifierGroup } from './useModifierWrites'
import { useDeleteTable, useUpdateTable, useUpdateTableStatus } from './useTables'
import { useUnits } from './useUnits'
import { useCreateUnit, useUpdateUnit } from './useUnitWrites'

/**
 * Hooks run only inside a component, so a probe that draws nothing calls them and passes their
 * result out. The test gets the handle as it was once the screen had rendered; later renders do
 * not change the one it holds.
 */
async function mount<Handle>(useHandle: () => Handle): Promise<Handle> {
  const seen: Handle[] = []
  function Probe() {
    const handle = useHandle()
    // Without a dependency list the effect runs after each committed render, so the last entry is
    // the newest.
    useEffect(() => void seen.push(handle))
    return null
  }
  await renderScreen(<Probe />)
  return seen.at(-1)!
}

const useDiscountWrites = () => ({
  create: useCreateDiscount(),
  update: useUpdateDiscount(),
  remove: useDeleteDiscount(),
})

test('the list of discounts follows each write, and a refused change is taken back', async () => {
  const shop = await signInToShop()
  const { create, update, remove } = await mount(useDiscountWrites)
  // Reads the cache and not the screen, and gives undefined when the list was never loaded.
  const shown = () => queryClient.getQueryData<Discount[]>(queryKeys.discounts.active(shop.locationId))!

  await act(() => create.mutateAsync({ name: 'Staff', type: 'percentage', amount: 10 }))
  const [{ id }] = shown() as [Discount]
  const values: unknown[] = []
  // The anticipated value is gone by the time the promise settles, so each cache event is recorded
  // as it happens.
  const stop = queryClient.getQueryCache().subscribe(() => values.push(shown()[0]?.displayValue))
  // Three refusals, since a write that is tried again would succeed at the first attempt let
  // through.
  for (let attempt = 0; attempt < 3; attempt++) await failNext(shop.userId, 'POST', 'rpc/change_record')
  // An edit is made from the values a form was loaded with and those it holds now, here 10 and 20.
  const edit = changesBetween({ amount: 10 }, { amount: 20 })
  await act(() => expect(update.mutateAsync({ id, edit })).rejects.toBeDefined())
  stop()

  // Shows that the change was visible before the refusal; the next check shows that the amount is
  // back at 10.
  expect(values).toContain('Updating...')
  expect(shown()).toMatchObject([{ amount: 10, displayValue: '10%' }])
  await screen.findByText('Failed to update discount')
  // The same discount can still be deleted after the failed update, which leaves the list empty.
  await act(() => remove.mutateAsync(id))
  expect(shown()).toEqual([])
})

const useCatalogWrites = () => ({
  createItem: useCreateItem(),
  deleteItem: useDeleteItem(),
  createCategory: useCreateCategory(),
  removeCategory: useRemoveCategory(),
  createDepartment: useCreateDepartment(),
  deleteDepartment: useDeleteDepartment(),
})

test('what was made or deleted shows without a new read of its list', async () => {
  const { locationId } = await signInToShop()
  const writes = await mount(useCatalogWrites)
  const { categories, departments, items } = queryKeys
  // Four lists under different keys. Their order here is the order of the rows in each `shown()`
  // check below.
  const lists = [
    items.list({ includeInactive: false, locationId }),
    categories.withCounts(locationId),
    categories.list({ includeInactive: false, locationId }),
    departments.withCounts(locationId),
  ]
  // 'Other' exists in the cache only. A list that was read anew from the backend would lose it, so
  // its survival proves that the hooks changed the lists in place.
  for (const key of lists) queryClient.setQueryData(key, [{ id: 'other', name: 'Other' }])
  // The list of another location, which must not receive the new item.
  const elsewhere = items.list({ includeInactive: false, locationId: 'elsewhere' })
  queryClient.setQueryData(elsewhere, [])
  const shown = () =>
    lists.map((key) => queryClient.getQueryData<{ name: string }[]>(key)!.map(({ name }) => name))

  // The awaits in the array run one after the other, so each write has ended before the next
  // begins.
  const [item, category, department] = await act(async () => [
    await writes.createItem.mutateAsync({ name: 'Bun', price: 5, location_id: locationId }),
    await writes.createCategory.mutateAsync({ name: 'Breads' }),
    await writes.createDepartment.mutateAsync({ name: 'Bakery' }),
  ])
  // 'Breads' is expected twice because categories stand in two of the lists, with counts and
  // without.
  expect(shown()).toEqual([
    ['Bun', 'Other'],
    ['Breads', 'Other'],
    ['Breads', 'Other'],
    ['Bakery', 'Other'],
  ])
  expect(queryClient.getQueryData(elsewhere)).toEqual([])
  // An item made with just a price of 5 gets a single variation named 'Regular' that carries this
  // price.
  expect(await findLocalItem(item!.id)).toMatchObject({ variations: [{ name: 'Regular', price: 5 }] })

  await act(async () => {
    await writes.deleteItem.mutateAsync(item!.id)
    await writes.removeCategory.mutateAsync({ id: category!.id, fate: { kind: 'none' } })
    await writes.deleteDepartment.mutateAsync(department!.id)
  })
  // Each deletion takes away its own row and leaves 'Other' alone.
  expect(shown()).toEqual([['Other'], ['Other'], ['Other'], ['Other']])
})

test('a subcategory that was renamed and moved stands once, below its new parent', async () => {
  const { add, locationId } = await signInToShop()
  // Without `parent_id` the category stands at the top level.
  const addCategory = (name: string, parent_id?: string) =>
    add('pos_categories', { name, parent_id, location_id: locationId })
  const [drinks, menu] = [await addCategory('Drinks'), await addCategory('Menu')]
  const teas = await addCategory('Teas', drinks)
  const update = await mount(useUpdateCategory)
  const { categories } = queryKeys
  // The same categories are cached in two shapes: here subcategories are nested below their
  // parent, in `flat` each one is a row of its own.
  const tree = categories.list({ includeInactive: false, locationId })
  const flat = categories.withCounts(locationId)
  const below = { id: teas, name: 'Teas', parent_id: drinks, subcategories: [] }
  const tops = [
    { id: drinks, name: 'Drinks', subcategories: [below] },
    { id: menu, name: 'Menu', subcategories: [] },
  ]
  queryClient.setQueryData(tree, tops)
  // The parents lose their nested rows here and Teas follows as the third row, so a move must not
  // add a fourth.
  queryClient.setQueryData(flat, [...tops.map((top) => ({ ...top, subcategories: [] })), below])

  const loaded = { name: 'Teas', parent_id: drinks }
  // Name and parent change in one edit, so the hook has to replace the record and move it in the
  // same step.
  const edit = changesBetween(loaded, { name: 'Hot drinks', parent_id: menu })
  await act(() => update.mutateAsync({ id: teas, edit }))
  const moved = { id: teas, name: 'Hot drinks' }
  // `toMatchObject` ignores extra fields but compares the length of arrays. The empty array under
  // Drinks therefore proves that Teas has left it, and the single entry under Menu that it was not
  // added twice.
  expect(queryClient.getQueryData(tree)).toMatchObject([
    { id: drinks, subcategories: [] },
    { id: menu, subcategories: [moved] },
  ])
  // Still three rows: in the flat list only the fields of the third one change.
  expect(queryClient.getQueryData(flat)).toMatchObject([{ id: drinks }, { id: menu }, moved])
})

test('what was changed or taken away shows so without a new read of its list', async () => {
  const { add, locationId, userId } = await signInToShop()
  const floor_id = await add('pos_floors', { name: 'Hall', location_id: locationId })
  const addTable = (name: string) => add('pos_tables', { name, floor_id, location_id: locationId })
  // Each table has its own part: one changes its status, one its name, and one is deleted.
  const [free, taken, old] = [await addTable('Free'), await addTable('Taken'), await addTable('Old')]
  const unit = await add('pos_units', { name: 'Crate', abbreviation: 'cr' })
  const customer = await add('customers', { first_name: 'Neema', location_id: locationId })
  // One probe holds all the hooks, so every write below comes from the same mounted screen.
  const writes = await mount(() => ({
    updateTable: useUpdateTable(),
    setStatus: useUpdateTableStatus(),
    deleteTable: useDeleteTable(),
    updateFloor: useUpdateFloor(),
    deleteFloor: useDeleteFloor(),
    updateUnit: useUpdateUnit(),
    updateCustomer: useUpdateCustomer(customer),
  }))

  const { customers, floors, tables, units } = queryKeys
  // These keys have to equal the ones the hooks write to, filters included; under any other key
  // the seeded rows would stay as they are.
  const lists = {
    tables: tables.withStatus(locationId),
    floors: floors.list({ includeInactive: false, withCounts: false, locationId }),
    units: units.list({ userId, includeInactive: true }),
    customers: customers.list({ locationId, online: true }),
  }
  // Only one table is occupied, so the later check can tell whether renaming it left its status
  // alone. The rows carry no name, so 'Window' can come only from the update.
  const seats = [free, taken, old].map((id) => ({
    id,
    floor_id,
    status: id === taken ? 'occupied' : 'available',
  }))
  queryClient.setQueryData(lists.tables, seats)
  queryClient.setQueryData(lists.floors, [{ id: floor_id, name: 'Hall' }])
  queryClient.setQueryData(lists.units, [{ id: unit, name: 'Crate' }])
  queryClient.setQueryData(lists.customers, [{ id: customer, first_name: 'Neema' }])
  const shown = (list: keyof typeof lists) => queryClient.getQueryData(lists[list])
  // Builds the edit of a form in which just the name was changed.
  const named = (from: string, name: string) => changesBetween({ name: from }, { name })

  // The writes run in sequence within one `act`, so that the renders they cause are done before
  // the lists are compared.
  await act(async () => {
    await writes.setStatus.mutateAsync({ id: free, status: 'reserved' })
    await writes.updateTable.mutateAsync({ id: taken, edit: named('Taken', 'Window') })
    await writes.deleteTable.mutateAsync(old)
    await writes.updateFloor.mutateAsync({ id: floor_id, edit: named('Hall', 'Garden') })
    await writes.updateUnit.mutateAsync({ id: unit, edit: named('Crate', 'Box') })
    await writes.updateCustomer.mutateAsync(changesBetween({ first_name: 'Neema' }, { first_name: 'Asha' }))
  })
  // Two rows are left of three, since the deleted table must be gone and not merely changed.
  expect(shown('tables')).toMatchObject([
    { id: free, floor_id, status: 'reserved' },
    { id: taken, floor_id, status: 'occupied', name: 'Window' },
  ])
  expect(shown('floors')).toMatchObject([{ name: 'Garden' }])
  expect(shown('units')).toMatchObject([{ name: 'Box' }])
  expect(shown('customers')).toMatchObject([{ first_name: 'Asha' }])

  // Deleting the floor keeps its tables: both stay in their list, with `floor_id` set to null.
  await act(() => writes.deleteFloor.mutateAsync(floor_id))
  expect(shown('floors')).toEqual([])
  expect(shown('tables')).toMatchObject([{ floor_id: null }, { floor_id: null }])
})

test('a service that answers false has failed', async () => {
  const shop = await signInToShop()
  const itemIds = [await shop.add('pos_items', { name: 'Tea', location_id: shop.locationId })]
  const transfer = await mount(useBulkUpdateItemCategory)
  // The refused request is the one that would move the items, so the hook's promise has to reject
  // with a message of its own.
  await failNext(shop.userId, 'PATCH', 'pos_items')
  await act(() =>
    expect(transfer.mutateAsync({ targetCategoryId: null, itemIds })).rejects.toThrow(
      'Failed to transfer items',
    ),
  )
  // `queryByText` gives null for a missing text, where `getByText` would throw. A false answer
  // must not bring up the toast of a success.
  expect(screen.queryByText('Items transferred successfully')).toBeNull()
})

describe('a screen that was closed during a change', () => {
  // Each `open` gets the same client, so what one screen cached is still there for the next.
  const wrapper = ({ children }: { children: ReactNode }) => (
    <QueryClientProvider client={queryClient}>{children}</QueryClientProvider>
  )
  // The comma in `<Result,>` lets a .tsx file read it as a type parameter and not as a tag.
  const open = <Result,>(useResult: () => Result) => renderHook(useResult, { wrapper })

  test("never offers an option's old price", async () => {
    const shop = await signInToShop()
    const itemId = await shop.add('pos_items', { name: 'Tea', location_id: shop.locationId })
    const { id, options } = await createModifierGroup({ name: 'Milk', options: [{ name: 'Oat', price: 50 }] })
    await setItemModifierGroups(itemId, [id])
    // Undefined until the groups have loaded, since every step of the chain may still be missing.
    const usePrice = () => useModifierGroupsForItem(itemId).data?.[0]?.options[0]?.price
    const before = open(usePrice)
    await waitFor(() => expect(before.result.current).toBe(50))
    // From here on the groups are cached but no component watches them, so marking them stale does
    // not read them again by itself.
    before.unmount()

    const update = open(useUpdateModifierGroup).result.current
    // The spread keeps the option's other fields, its id among them, and replaces the price of 50
    // with 80.
    const edit = changesBetween({ options }, { options: [{ ...options[0]!, price: 80 }] })
    await act(() => update.mutateAsync({ id, edit }))

    const after = open(usePrice)
    // Checked right after the first render, before any read can have answered. Having no price yet
    // is allowed, the old one is not.
    expect(after.result.current).not.toBe(50)
    await waitFor(() => expect(after.result.current).toBe(80))
  })

  test('gets a new unit, which no catalog refresh brings to its list', async () => {
    const { userId } = await signInToShop()
    // This list includes inactive units, whereas `useCreateUnit` puts the new unit only into the
    // list without them. The name can therefore come only from reading the list again.
    const useNames = () => useUnits({ userId, includeInactive: true }).data?.map(({ name }) => name)
    const before = open(useNames)
    await waitFor(() => expect(before.result.current).toBeDefined())
    // Closed once the list is loaded, so that it is cached without the new unit.
    before.unmount()

    const create = open(useCreateUnit).result.current
    await act(() => create.mutateAsync({ name: 'Crate', abbreviation: 'cr', user_id: userId }))

    const after = open(useNames)
    // Only membership is checked, because the list may hold other units too.
    await waitFor(() => expect(after.result.current).toContain('Crate'))
  })
})
