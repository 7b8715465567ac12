import { goOffline, goOnline, openShop, failNext, signInNewOwner } from '@test/owner-session'

import { randomUUID } from '@/services/platform/device/random'
import { supabase } from '@/services/platform/supabase'
import type { Discount } from '@/types/catalog'

import { discountService, getDiscounts } from './index'

const { createDiscount, deleteDiscount, getAllDiscounts, getDiscountById, updateDiscount } = discountService

let userId: string
let shop: string

beforeAll(async () => {
  userId = await signInNewOwner()
})
beforeEach(() => {
  shop = openShop()
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
})
afterEach(goOnline)

const change = ({ id }: Discount, changed: Partial<Pick<Discount, 'name' | 'type' | 'amount'>>) =>
  updateDiscount(id, { loaded: {}, changed })

const readStored = async (id: string) =>
  (await supabase.from('pos_discounts').select('*').eq('id', id).single()).data

test('discounts are made, changed and removed, and this device follows', async () => {
  const staff = await createDiscount({ name: 'Staff', type: 'percentage', amount: 10 })
  const typed = await createDiscount({ name: 'Typed', type: 'variable_amount', amount: 5 })
  expect(typed).toMatchObject({
    amount: null,
    displayValue: 'Variable $',
    is_active: true,
    location_id: shop,
  })
  expect(await change(staff, { name: 'Team', type: 'amount', amount: 2 })).toMatchObject({
    name: 'Team',
    displayValue: '$ 2.00',
  })
  const wanted = [
    { id: typed.id, apply_after_tax: false },
    { id: staff.id, displayValue: '$ 2.00', is_active: true },
  ]
  expect(await getAllDiscounts()).toMatchObject(wanted)
  expect(await getDiscountById(staff.id)).toMatchObject({ name: 'Team', displayValue: '$ 2.00' })

  goOffline()
  expect(await getAllDiscounts()).toMatchObject(wanted)
  expect(await getAllDiscounts(randomUUID())).toEqual([])
  expect(await getDiscountById(staff.id)).toMatchObject({ name: 'Team', displayValue: '$ 2.00' })
  expect(await getDiscountById(randomUUID())).toBeNull()
  await goOnline()

  await deleteDiscount(staff.id)
  expect(await getAllDiscounts()).toMatchObject([{ id: typed.id }])
  expect(await getDiscountById(staff.id)).toBeNull()
  expect(await getDiscounts()).toMatchObject([{ name: 'Team', is_active: false }, { name: 'Typed' }])
  goOffline()
  expect(await getAllDiscounts()).toMatchObject([{ id: typed.id }])
})

test('a variable type clears the amount; a change of the name keeps it', async () => {
  const staff = await createDiscount({ name: 'Staff', type: 'amount', amount: 10 })
  expect(await change(staff, { name: 'Team' })).toMatchObject({ amount: 10 })
  expect(await change(staff, { type: 'variable_percentage' })).toMatchObject({
    amount: null,
  })
})

test('when the backend fails, a read goes on with the copy', async () => {
  const { id } = await createDiscount({ name: 'Staff', type: 'amount', amount: 10 })
  await failNext(userId, 'GET', 'pos_discounts')
  expect(await getAllDiscounts()).toMatchObject([{ id, name: 'Staff' }])
  await failNext(userId, 'GET', 'pos_discounts')
  expect(await getDiscountById(id)).toMatchObject({ id, name: 'Staff' })
})

test.each([
  { why: 'offline', arrange: async () => goOffline() },
  {
    why: 'refused',
    arrange: async () => {
      for (const method of ['POST', 'PATCH']) await failNext(userId, method, 'pos_discounts')
      await failNext(userId, 'POST', 'rpc/change_record')
    },
  },
])('a change that the backend does not take fails: $why', async ({ arrange }) => {
  const staff = await createDiscount({ name: 'Staff', type: 'amount', amount: 10 })
  const { id } = staff
  await arrange()
  await expect(createDiscount({ name: 'New', type: 'amount', amount: 1 })).rejects.toBeDefined()
  await expect(change(staff, { name: 'Team' })).rejects.toBeDefined()
  await expect(deleteDiscount(id)).rejects.toBeDefined()
  expect(await getAllDiscounts()).toMatchObject([{ id, name: 'Staff' }])
  jest.restoreAllMocks()
  expect(await readStored(id)).toMatchObject({ name: 'Staff', is_active: true })
})

test('a discount that is gone cannot be changed', async () => {
  const staff = await createDiscount({ name: 'Staff', type: 'amount', amount: 10 })
  await deleteDiscount(staff.id)
  await expect(change(staff, { name: 'Team' })).rejects.toMatchObject({
    message: 'This was deleted meanwhile. It cannot be changed any more.',
  })
})
