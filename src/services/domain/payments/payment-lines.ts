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

/** A sold line as its caller holds it: from the cart, a ticket, the history or a route's parameters. */
export type SaleLine = { readonly [Field in Fields]?: unknown }

export interface NormalizedSaleLine {
  item_id?: string
  variation_id?: string
  /** Whole units, at least one. */
  quantity: number
  price_per_unit: number
  /** After the line's discount. */
  total_price: number
  modifiers: unknown[]
}

const toId = (value: unknown): string | undefined => (value ? String(value) : undefined)

export function normalizeCartItemForPayment<Line extends SaleLine>(line: Line): Line & NormalizedSaleLine {
  const quantity = Math.max(1, Math.floor(Number(line.quantity ?? 1)) || 1)
  const price_per_unit = Number(line.customPrice ?? line.price_per_unit ?? line.price) || 0
  // A line that is given away has a total of 0: only a missing one is worked out.
  const total = Number(line.totalPrice ?? line.total_price ?? NaN)
  return {
    ...line,
    item_id: toId(line.item_id ?? line.itemId),
    variation_id: toId(line.variation_id ?? line.variationId),
    quantity: Number.isFinite(quantity) ? quantity : 1,
    price_per_unit,
    total_price: Number.isFinite(total) ? total : price_per_unit * quantity,
    modifiers: Array.isArray(line.modifiers) ? line.modifiers : [],
  }
}

export const normalizeCartItemsForPayment = <Line extends SaleLine>(lines: readonly Line[]) =>
  lines.map((line) => normalizeCartItemForPayment(line))
