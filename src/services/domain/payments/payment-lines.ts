type Fields =
  | 'item_id'
  | 'itemId'
  | 'variation_id'
  | 'variationId'
  | 'quantity'
  | 'customPrice'
  | 'price_per_unit'
  | 'price'
  | 'totalPrice'
  | 'total_price'
  | 'modifiers'

/** A sold line from the cart, a ticket, the history or a hand-over: each has its own names for the fields. */
export type SaleLine = { readonly [Field in Fields]?: unknown } & { readonly ticketId?: string }

export interface NormalizedSaleLine {
  item_id?: string
  variation_id?: string
  /** Above 0. What is sold by weight or length has a fraction. */
  quantity: number
  price_per_unit: number
  /** After the line's discount. */
  total_price: number
  modifiers: unknown[]
}

const toId = (value: unknown): string | undefined => (value ? String(value) : undefined)

export function normalizeCartItemForPayment<Line extends SaleLine>(line: Line): Line & NormalizedSaleLine {
  const count = Number(line.quantity)
  const quantity = Number.isFinite(count) && count > 0 ? count : 1
  const price_per_unit = Number(line.customPrice ?? line.price_per_unit ?? line.price) || 0
  // A free line has a total of 0: only a missing total is worked out.
  const total = Number(line.totalPrice ?? line.total_price ?? NaN)
  return {
    ...line,
    item_id: toId(line.item_id ?? line.itemId),
    variation_id: toId(line.variation_id ?? line.variationId),
    quantity,
    price_per_unit,
    total_price: Number.isFinite(total) ? total : price_per_unit * quantity,
    modifiers: Array.isArray(line.modifiers) ? line.modifiers : [],
  }
}

export const normalizeCartItemsForPayment = <Line extends SaleLine>(lines: readonly Line[]) =>
  lines.map((line) => normalizeCartItemForPayment(line))
