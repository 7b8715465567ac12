import { randomUUID } from '@/services/platform/device/random'
import type { CartLine, CartLineModifier } from '@/types/cart'
import type { CatalogItem, Department, Discount, ItemVariation } from '@/types/catalog'
import { roundToCents, toCents } from '@/utils/money'
import { withoutNoise } from '@/utils/numbers'

import { optionsKey } from '../ticket-service/line-comparison'
import { getAvailableStock, isTrackedVariation } from './line-stock'

/** The options of a stored ticket may lack a price or a quantity. */
export const modifiersTotalOf = (
  modifiers: readonly Partial<Pick<CartLineModifier, 'price' | 'quantity'>>[] = [],
): number => modifiers.reduce((sum, { price, quantity }) => sum + (price ?? 0) * (quantity ?? 1), 0)

/** With the options, before any discount. */
export const unitPriceOf = (line: CartLine): number =>
  (line.customPrice ?? line.price) + (line.modifiersTotal ?? 0)

export const grossAmountOf = (line: CartLine): number => unitPriceOf(line) * line.quantity

/** What the line's own discount takes off. */
export const lineDiscountOf = (line: CartLine): number =>
  line.itemDiscount?.discountAmount ?? line.manualDiscountAmount ?? 0

/** A line whose price, quantity, options or discount have changed. In whole cents, as a receipt adds them up. */
export function repriced(line: CartLine): CartLine {
  const gross = roundToCents(grossAmountOf(line))
  const { itemDiscount, manualDiscountGiven = line.manualDiscountAmount } = line
  if (itemDiscount) {
    const { type, amount } = itemDiscount
    const wanted = type === 'percentage' ? (gross * amount) / 100 : type === 'amount' ? amount : 0
    const discountAmount = Math.min(roundToCents(wanted), gross)
    return { ...line, itemDiscount: { ...itemDiscount, discountAmount }, totalPrice: gross - discountAmount }
  }
  if (manualDiscountGiven === undefined) return { ...line, totalPrice: gross }
  const manualDiscountAmount = Math.min(manualDiscountGiven, gross)
  return { ...line, manualDiscountGiven, manualDiscountAmount, totalPrice: gross - manualDiscountAmount }
}

export const withDiscount = (
  line: CartLine,
  { id, name, type, amount }: Pick<Discount, 'id' | 'name' | 'type' | 'amount'>,
): CartLine =>
  repriced({
    ...withoutDiscount(line),
    itemDiscount: { id, name, type, amount: amount ?? 0, discountAmount: 0 },
  })

export const withManualDiscount = (line: CartLine, amount: number): CartLine =>
  repriced({ ...withoutDiscount(line), manualDiscountGiven: Math.max(0, amount) })

export const withoutDiscount = (line: CartLine): CartLine =>
  repriced({
    ...line,
    itemDiscount: undefined,
    manualDiscountAmount: undefined,
    manualDiscountGiven: undefined,
  })

export const withModifiers = (line: CartLine, modifiers: CartLineModifier[]): CartLine =>
  repriced({
    ...line,
    modifiers: modifiers.length > 0 ? modifiers : undefined,
    modifiersTotal: modifiersTotalOf(modifiers),
  })

// Which goods a line holds

const idOf = (variationId: string, modifiers?: CartLineModifier[]): string => {
  const options = modifiers?.map(({ option_id }) => option_id).sort()
  return options?.length ? `${variationId}::${options}` : variationId
}

/**
 * The line that another tap on the same item is added to: it has the same variation, options and price. Never a
 * ticket's line, whose price was agreed earlier.
 */
export const findLineFor = (
  lines: CartLine[],
  { id, price }: Pick<ItemVariation, 'id' | 'price'>,
  modifiers?: CartLineModifier[],
): CartLine | undefined =>
  lines.find(
    (line) =>
      line.variation_id === id &&
      line.id.startsWith(id) &&
      toCents(unitPriceOf(line)) === toCents((line.customPrice ?? price) + modifiersTotalOf(modifiers)) &&
      optionsKey(line.modifiers) === optionsKey(modifiers),
  )

/**
 * Whether both belong to one sale. The `id` alone does not tell: the next customer's line of the same item has it too.
 */
export const shareALine = (lines: readonly CartLine[], others: readonly CartLine[]): boolean =>
  lines.some(({ id, entryId }) => others.some((other) => other.id === id && other.entryId === entryId))

/**
 * The sale that these lines belong to: an open ticket, or what was rung up into one cart. It stays the same through
 * every way of paying.
 */
export const saleIdOf = (lines: readonly Pick<CartLine, 'ticketId' | 'saleId'>[]): string | null =>
  lines.find((line) => line.ticketId)?.ticketId ?? lines.find((line) => line.saleId)?.saleId ?? null

/** A ticket's line gets another `id` when the ticket is loaded. More of the dish, added later, may get the old one. */
const isSameLine = (one: CartLine, other: CartLine): boolean =>
  one.ticketLine?.id ? one.ticketLine.id === other.ticketLine?.id : one.id === other.id

/**
 * What was rung up in addition to the paid lines, as a new sale. Lines of the ticket that were not paid are left out:
 * they stay on a ticket.
 */
export function linesBeyond(lines: readonly CartLine[], paid: readonly CartLine[]): CartLine[] {
  const saleId = randomUUID()
  return lines.flatMap(({ ticketId: _id, ticketName: _name, ticketLine, takenOff: _off, ...line }) => {
    const paidQuantity = paid.find((one) => isSameLine(one, { ...line, ticketLine }))?.quantity ?? 0
    const quantity = withoutNoise(line.quantity - Math.max(paidQuantity, ticketLine?.quantity ?? 0))
    return quantity > 0 ? [repriced({ ...line, quantity, entryId: randomUUID(), saleId })] : []
  })
}

/** A line keeps its id when its options change. So the id that fits these options may be in use. */
function freeIdFor(lines: readonly CartLine[], id: string): string {
  const taken = new Set(lines.map((line) => line.id))
  let free = id
  for (let n = 2; taken.has(free); n++) free = `${id}#${n}`
  return free
}

export interface NewLine {
  item: CatalogItem
  variation: ItemVariation
  quantity: number
  modifiers?: CartLineModifier[]
}

export function newLine(
  { item, variation, quantity, modifiers = [] }: NewLine,
  lines: CartLine[],
  departments: Pick<Department, 'id' | 'name'>[],
): CartLine {
  const { id: variation_id, name: variationName, price, track_stock, unit_id } = variation
  const department_id = item.department_id ?? undefined
  const department_name = departments.find(({ id }) => id === department_id)?.name
  const line: CartLine = {
    id: freeIdFor(lines, idOf(variation_id, modifiers)),
    entryId: randomUUID(),
    saleId: lines.find((other) => other.saleId)?.saleId ?? randomUUID(),
    item_id: item.id,
    variation_id,
    name: item.name,
    description: item.description,
    price,
    quantity,
    totalPrice: 0,
    image_url: item.image_url,
    track_stock: isTrackedVariation(item, variation),
    is_taxable: item.is_taxable ?? true,
    user_id: item.user_id,
    created_at: item.created_at,
    updated_at: item.updated_at,
    is_active: item.is_active,
    variationInfo: {
      id: variation_id,
      name: variationName,
      price,
      stock_quantity: getAvailableStock(item, variation),
      track_stock,
    },
    category_id: item.category_id,
    department_id,
    ...(department_name && { department_name }),
    unit_id,
    barcode: variation.barcode ?? item.barcode,
    ...(variationName && { variationName }),
  }
  return withModifiers(line, modifiers)
}
