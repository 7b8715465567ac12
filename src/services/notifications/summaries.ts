import { counted } from '@/utils/counted'

const MOST_NAMED = 3

export type OrderedItem = {
  name: string
  /** As the storefront wrote it. */
  quantity: number | string
  variationName?: string | null
}

export interface ReceivedOrder {
  orderId: string
  customerName: string
  itemCount: number
  items?: OrderedItem[]
  /** "Placed Dec 27, 21:14", where that is some time ago. */
  placed?: string | null
}

export const countItems = (name: string, count: number) => `${name} - ${counted(count, 'item')}`

const describeItem = ({ name, quantity, variationName }: OrderedItem) =>
  `${Math.max(1, Number(quantity) || 1)}x ${name}${variationName ? ` (${variationName})` : ''}`

export function summarizeOrder({ placed, ...order }: Omit<ReceivedOrder, 'orderId'>): string {
  if (placed) return `${placed} · ${summarizeOrder(order)}`
  const { customerName, itemCount, items } = order
  if (!items?.length) return countItems(customerName, itemCount)
  const named = items.slice(0, MOST_NAMED).map(describeItem).join(', ')
  const others = items.length - MOST_NAMED
  return `${customerName}: ${named}${others > 0 ? ` +${others} more` : ''}`
}
