import { calculateDiscountAmount } from '@/services/domain/discount-service/rules'
import type { CartDiscount, CartLine, CartLineTax } from '@/types/cart'
import type { Tax, TaxItem } from '@/types/tax'
import { roundToCents } from '@/utils/money'
import { withoutNoise } from '@/utils/numbers'

/** The taxes in force, and which items those for chosen items are charged on. */
export interface TaxRules {
  taxes: Tax[]
  taxIdsOfItem: Map<string, Set<string>>
}

export const noTaxes: TaxRules = { taxes: [], taxIdsOfItem: new Map() }

export function taxRulesOf(taxes: Tax[], links: Pick<TaxItem, 'tax_id' | 'item_id'>[]): TaxRules {
  const taxIdsOfItem = new Map<string, Set<string>>()
  for (const { item_id, tax_id } of links) {
    const ids = taxIdsOfItem.get(item_id)
    if (ids) ids.add(tax_id)
    else taxIdsOfItem.set(item_id, new Set([tax_id]))
  }
  return { taxes: taxes.filter((tax) => tax.is_active !== false), taxIdsOfItem }
}

function taxesOf(line: CartLine, { taxes, taxIdsOfItem }: TaxRules): Tax[] {
  if (line.is_taxable === false) return []
  const own = taxIdsOfItem.get(line.item_id)
  return taxes.filter((tax) => tax.apply_to_all || own?.has(tax.id))
}

/** Inclusive taxes are already inside the base and are taken out together; additive ones come on top. */
function lineTaxes(base: number, taxes: Tax[]): CartLineTax[] {
  const inclusive: CartLineTax[] = []
  const additive: CartLineTax[] = []
  let inclusiveRate = 0
  for (const { id: tax_id, name, rate, collection_method: method } of taxes) {
    const isInclusive = method === 'inclusive'
    if (isInclusive) inclusiveRate += rate / 100
    const entry = { tax_id, name, rate, method, amount: (base * rate) / 100 }
    ;(isInclusive ? inclusive : additive).push(entry)
  }
  for (const tax of inclusive) tax.amount /= 1 + inclusiveRate
  return [...inclusive, ...additive]
}

/** Most lines keep theirs: taxes only change with the line's total and with the cart discount. */
function withTaxes(line: CartLine, taxBase: number, rules: TaxRules): CartLine {
  if (line.taxDetails && (line.taxBase === taxBase || line.taxDetails.length === 0)) return line
  const taxDetails = lineTaxes(taxBase, taxesOf(line, rules))
  const taxAmount = taxDetails.reduce((sum, { amount }) => sum + amount, 0)
  return { ...line, taxBase, taxAmount, taxDetails }
}

/** For lines that were taxed by other rules. */
export const withoutTaxes = (line: CartLine): CartLine => ({ ...line, taxDetails: undefined })

/** The lines together, after their own discounts and before the cart's. */
export const subtotalOf = (lines: CartLine[]): number =>
  lines.reduce((sum, { totalPrice }) => sum + totalPrice, 0)

/** A percentage follows the lines, in whole cents. No discount takes off more than they come to. */
export function discountAmountOf(lines: CartLine[], discount: CartDiscount | null): number {
  const subtotal = subtotalOf(lines)
  return Math.min(roundToCents(calculateDiscountAmount(subtotal, discount)), subtotal)
}

/**
 * The cart discount is spread over the lines, so that it lowers their taxes. Only taxes have fractions of a cent. They
 * are rounded once, with the total: what the button shows is what is paid and booked.
 */
export function totalsOf(lines: CartLine[], discountAmount: number, rules: TaxRules) {
  const subtotal = subtotalOf(lines)
  const discounted = Math.max(0, subtotal - discountAmount)
  const factor = subtotal > 0 ? discounted / subtotal : 1
  const items = lines.map((line) => withTaxes(line, line.totalPrice * factor, rules))
  let taxTotal = 0
  let total = discounted
  for (const { taxAmount = 0, taxDetails = [] } of items) {
    taxTotal += taxAmount
    for (const { method, amount } of taxDetails) if (method === 'additive') total += amount
  }
  return { items, taxTotal, total: roundToCents(withoutNoise(total)) }
}
