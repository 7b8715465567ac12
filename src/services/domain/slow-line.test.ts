import { openShop, signInNewOwner } from '@test/owner-session'

import { randomUUID } from 'node:crypto'

import { stopAnswers } from '@test/late-answers'
import { discountService } from '@/services/domain/discount-service'
import { createModifierGroup } from '@/services/domain/modifier-service/changes'
import { createCategory } from '@/services/domain/pos-service/category-changes'
import { removeCategory } from '@/services/domain/pos-service/category-removal'
import { createItem } from '@/services/domain/pos-service/create-item'
import { createDefaultUnitsForUser } from '@/services/domain/pos-service/default-units'
import { updateItem } from '@/services/domain/pos-service/update-item'
import { createTax } from '@/services/domain/tax-service'
import { findSignedInUser } from '@/services/platform/sending'
import { supabase } from '@/services/platform/supabase'
import { useLocationStore } from '@/store/useLocationStore'

beforeAll(signInNewOwner)
beforeEach(() => {
  for (const method of ['log', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  openShop()
})
afterEach(() => jest.restoreAllMocks())
afterAll(() => supabase.auth.signOut({ scope: 'local' }))

const aTax = { name: 'VAT', rate: 18, collectionMethod: 'inclusive' as const }

async function makeItem() {
  const item = await createItem({ id: randomUUID(), name: 'Soda', price: 1000, stock_quantity: 10 })
  return { item, variation: item.variations[0]! }
}

test.each<{ what: string; prepare: () => Promise<() => Promise<unknown>>; trips: string[][] }>([
  {
    what: 'a new item',
    prepare: async () => makeItem,
    trips: [['rpc/add_items']],
  },
  {
    what: 'a price',
    async prepare() {
      const { item, variation } = await makeItem()
      const [loaded, changed] = [[{ id: variation.id, price: 1000 }], [{ id: variation.id, price: 1100 }]]
      return () => updateItem(item.id, { loaded: {}, changed: {}, variations: { loaded, changed } })
    },
    trips: [['rpc/change_record']],
  },
  {
    what: 'goods received',
    async prepare() {
      const { item, variation } = await makeItem()
      return () =>
        updateItem(item.id, {
          loaded: { stock_quantity: 10 },
          changed: { stock_quantity: 50 },
          stockMoves: [{ id: randomUUID(), type: 'received', by: 40, variationId: variation.id }],
        })
    },
    trips: [['rpc/change_record', 'rpc/record_inventory_movements']],
  },
  {
    what: 'a deleted category',
    async prepare() {
      const { id } = await createCategory({ name: 'Drinks' })
      return () => removeCategory(id, { kind: 'none' })
    },
    trips: [['pos_categories', 'pos_items'], ['pos_categories']],
  },
  {
    what: 'the first units',
    async prepare() {
      const userId = (await findSignedInUser())!
      return () => createDefaultUnitsForUser(userId)
    },
    trips: [['pos_units'], ['pos_units']],
  },
  {
    what: 'a tax',
    prepare: async () => () => createTax({ ...aTax, applyToAll: true }),
    trips: [['pos_taxes']],
  },
  {
    what: 'an option',
    async prepare() {
      const location = { name: 'Market Street' }
      const { data } = await supabase.from('pos_locations').insert(location).select().single().throwOnError()
      useLocationStore.setState({ currentLocation: data as never, locations: [data as never] })
      return () => createModifierGroup({ name: 'Milk', options: [{ name: 'Oat', price: 300 }] })
    },
    trips: [['pos_modifier_groups'], ['pos_modifier_options']],
  },
  {
    what: 'a deleted discount',
    async prepare() {
      const fields = { id: randomUUID(), name: 'Guests', type: 'fixed_percentage', amount: 10 }
      const { id } = await discountService.createDiscount(fields)
      return () => discountService.deleteDiscount(id)
    },
    trips: [['pos_discounts']],
  },
])('over a slow line nobody waits for answers in turn that can come together: $what', async (row) => {
  const write = await row.prepare()
  const line = stopAnswers()
  const writing = write()
  await line.expectTrips(row.trips)
  await writing
  expect(line.asked).toEqual([])
})
