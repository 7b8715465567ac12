import { z } from 'zod'

import { forIdsInTurn } from '@/services/domain/shared/backend-reads'
import { departmentColumns, departmentOf } from '@/services/domain/shared/item-department'
import { supabase } from '@/services/platform/supabase'
import type { OnlineOrder, OnlineOrderLineItem, OnlineOrderPrintItem } from '@/types/online-order'

import type { OnlineSale } from './records'
import { ONLINE_ORDER_MISSING_VARIATION, refusal } from './refusals'

/** Only UUIDs: the backend refuses a question with any other id. */
const itemIdsOf = (order: OnlineOrder): string[] =>
  [...new Set(order.line_items.map(({ itemId }) => itemId))].filter((id) => z.guid().safeParse(id).success)

/** The lines, each with an active variation: the one that the storefront named, else the item's default or first. */
export async function resolveVariations(order: OnlineOrder, ownerId: string): Promise<OnlineOrderLineItem[]> {
  const answers = await forIdsInTurn(itemIdsOf(order), (ids) =>
    supabase
      .from('pos_variations')
      .select('id, item_id, is_default')
      .in('item_id', ids)
      .match({ user_id: ownerId, is_active: true })
      .throwOnError(),
  )
  const variations = answers.flatMap(({ data }) => data)
  const chosen = new Map<string | null, string>()
  for (const { id, item_id, is_default } of variations) {
    if (is_default || !chosen.has(item_id)) chosen.set(item_id, id)
  }

  const lines = order.line_items.map((line) => ({
    ...line,
    variationId: variations.find(({ id }) => id === line.variationId)?.id ?? chosen.get(line.itemId) ?? null,
  }))
  const missing = new Set(lines.filter((line) => !line.variationId).map((line) => line.name || line.itemId))
  if (missing.size === 0) return lines
  const message = `Cannot convert online order. Missing POS variation for: ${[...missing].join(', ')}`
  throw refusal(ONLINE_ORDER_MISSING_VARIATION, message)
}

async function fetchDepartments(order: OnlineOrder) {
  try {
    const answers = await forIdsInTurn(itemIdsOf(order), (ids) =>
      supabase.from('pos_items').select(`id, ${departmentColumns}`).in('id', ids).throwOnError(),
    )
    return answers.flatMap(({ data }) => data)
  } catch (error) {
    console.warn('[OnlineOrderService] Failed to enrich online order departments for print', error)
    return []
  }
}

/** Never fails: the kitchen can do without the departments. */
export async function buildPrintItemsForOnlineOrder(order: OnlineOrder): Promise<OnlineOrderPrintItem[]> {
  const departments = new Map((await fetchDepartments(order)).map((item) => [item.id, departmentOf(item)]))
  return order.line_items.map((line) => ({
    name: line.name || 'Item',
    quantity: line.quantity,
    variationName: line.variationName,
    department_id: departments.get(line.itemId)?.id ?? null,
    department_name: departments.get(line.itemId)?.name ?? null,
    note: null,
    item_id: line.itemId,
    variation_id: line.variationId ?? '',
    price: line.unitPrice,
    totalPrice: line.totalPrice,
  }))
}

type SoldLine = Pick<OnlineOrderLineItem, 'quantity' | 'unitPrice' | 'totalPrice'> &
  Partial<OnlineOrderLineItem>

/** A line of the payment and of the ticket. Each takes the columns that it has. */
export const toSaleLine = (line: SoldLine, locationId: string | null, now: string) => ({
  item_id: line.itemId,
  variation_id: line.variationId,
  quantity: line.quantity,
  price_per_unit: line.unitPrice,
  total_price: line.totalPrice,
  location_id: locationId,
  is_new: true,
  status: 'completed',
  created_at: now,
})

/** The catalog has no item for a fee, so the fee's name is stored as an option. */
export const toFeeLine = (fee: number, { order, locationId }: OnlineSale, now: string) => ({
  ...toSaleLine({ quantity: 1, unitPrice: fee, totalPrice: fee }, locationId, now),
  modifiers: [{ name: order.order_type === 'delivery' ? 'Delivery fee' : 'Fee', price: 0, quantity: 1 }],
})
