import { randomUUID } from 'node:crypto'

import type { Page } from '@playwright/test'

import { openShop, signIn } from './shop'

interface Ware {
  name: string
  price: number
  stock: number
  barcode?: string
}

/** A shop that counts its wares, on a register that is still signed out. */
export async function openStockedShop(page: Page, wares: Ware[], businessType?: string) {
  await page.goto('/')
  const shop = await openShop(page, 'Harbour Store', { businessType, locations: ['Harbour Store'] })
  const { office } = shop

  /** What the backend has, oldest first. */
  const read = async (table: string, columns: string, match = {}) =>
    (await office.from(table).select(columns).match(match).order('created_at').throwOnError()).data
  /** Gives the id of the new row. */
  const add = async (table: string, row: object): Promise<string> => {
    const id = randomUUID()
    await office
      .from(table)
      .insert({ id, ...row })
      .throwOnError()
    return id
  }

  const { data: place } = await office.from('pos_locations').select('id').single().throwOnError()
  const location_id: string = place.id
  const ids = new Map<string, { item: string; variation: string }>()
  for (const { name, price, stock: stock_quantity, barcode } of wares) {
    const item = await add('pos_items', { name, price, stock_quantity, location_id })
    const offered = { price, stock_quantity, location_id, barcode, is_default: true }
    ids.set(name, { item, variation: await add('pos_variations', { ...offered, item_id: item }) })
  }

  return {
    office,
    read,
    add,
    owner: { email: shop.email, password: shop.password },
    location_id,
    itemId: (name: string) => ids.get(name)!.item,
    variationId: (name: string) => ids.get(name)!.variation,
    /** What is left, and what each sale took. */
    async stockOf(name: string) {
      const variation_id = ids.get(name)!.variation
      const variation = await office
        .from('pos_variations')
        .select()
        .eq('id', variation_id)
        .single()
        .throwOnError()
      const sales = office
        .from('inventory_movements')
        .select()
        .match({ variation_id, movement_type: 'sale_deduction' })
      const { data: movements } = await sales.throwOnError()
      return { left: variation.data.stock_quantity, sold: movements.map((sale) => -sale.quantity_delta) }
    },
    openRegister: () => signIn(page, shop),
  }
}
