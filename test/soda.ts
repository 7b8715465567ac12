import { randomUUID } from 'node:crypto'

import { insertRows } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import { supabase } from '@/services/platform/supabase'

/** An item with ten pieces in stock. */
export function aSoda(owner: string) {
  const item = { id: randomUUID(), name: 'Soda', price: 1000, user_id: owner }
  const variation = { id: randomUUID(), item_id: item.id, name: 'Regular', price: 1000, stock_quantity: 10 }
  return { item, variation }
}

export type Soda = ReturnType<typeof aSoda>

export async function stockOnBackend({ item, variation }: Soda): Promise<void> {
  await supabase.from('pos_items').insert(item).throwOnError()
  await supabase
    .from('pos_variations')
    .insert({ ...variation, user_id: item.user_id })
    .throwOnError()
}

export const stockOnDevice = ({ item, variation }: Soda): Promise<void> =>
  writeTransaction(async (tx) => {
    await insertRows(tx, 'pos_items', [item])
    await insertRows(tx, 'pos_variations', [variation])
  })

/** A line of the cart. */
export const sodas = ({ item, variation }: Soda, quantity: number) => ({
  item_id: item.id,
  variation_id: variation.id,
  name: 'Soda',
  price: 1000,
  quantity,
  totalPrice: quantity * 1000,
  track_stock: true,
})

/** What the backend has. */
export async function readStock(variationId: string): Promise<number> {
  const found = supabase.from('pos_variations').select('stock_quantity').eq('id', variationId).single()
  return (await found.throwOnError()).data.stock_quantity
}
