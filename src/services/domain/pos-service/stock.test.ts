import '@test/register-settings'

import { signUpOwner } from '@test/backend'
import { supabase } from '@/services/platform/supabase'

import { createItem } from './create-item'
import { adjustVariationStock } from './stock'

test('an adjustment sets the stock, never below 0, and is booked', async () => {
  for (const method of ['log', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  const { email, password, userId } = await signUpOwner()
  await supabase.auth.signInWithPassword({ email, password })
  const { id } = await createItem({ name: 'Soda', price: 1000, stock_quantity: 5 })
  const { data } = await supabase.from('pos_variations').select().eq('item_id', id).single()
  const variationId = data!.id
  const adjustment = {
    variationId,
    userId,
    newStockQuantity: -3,
    adjustmentType: 'damage',
    adjustmentAmount: -8,
    previousStock: 5,
    notes: 'Dropped',
  }
  expect(await adjustVariationStock(adjustment)).toBe(true)
  const stock = await supabase.from('pos_variations').select('stock_quantity').eq('id', variationId).single()
  expect(stock.data).toEqual({ stock_quantity: 0 })
  const booked = await supabase.from('inventory_movements').select().eq('movement_type', 'damage')
  expect(booked.data).toMatchObject([{ variation_id: variationId, quantity_delta: -5, notes: 'Dropped' }])

  expect(await adjustVariationStock({ ...adjustment, variationId: id })).toBe(false)
})
