import type { RecipeSelection } from '@/services/domain/pos-service/recipe-cost'
import { parseAmount } from '@/utils/amount'
import { normalizeStockQuantity } from '@/utils/stock-quantity'

import { readExpiry } from './expiry'
import { type RecipeCosting, type VariationDraft, withRecipeCosting, withTracking } from './variation-draft'

export interface VariationFormValues {
  name: string
  cost: string
  price: string
  barcode: string
  expiry: string
  unitId: string | null
  trackStock: boolean
  stock: Pick<VariationDraft, 'stock_quantity' | 'stockChange'>
  /** Null until the user touches the recipe section. From then on, a late answer of the backend replaces nothing. */
  costing: RecipeCosting | null
}

export const toVariationForm = (draft: VariationDraft): VariationFormValues => ({
  name: draft.name,
  cost: String(draft.cost_price ?? ''),
  price: String(draft.price ?? ''),
  barcode: draft.barcode ?? '',
  expiry: draft.expiry_date ?? '',
  unitId: draft.unit_id ?? null,
  trackStock: draft.track_stock,
  stock: { stock_quantity: draft.stock_quantity ?? 0, stockChange: draft.stockChange },
  costing: null,
})

/**
 * Refuses a key that does not fit. Commas pass, since `parseAmount` reads them. A stored text that does not fit, such
 * as an imported price with four decimals, can still be erased from its end.
 */
const accepting = (pattern: RegExp) => (typed: string, previous: string) =>
  pattern.test(typed) || previous.startsWith(typed) ? typed : previous

/** Allows a third decimal 0: "2.500" may mean thousands, which the form asks about. Cut off, it would be 2.50. */
export const filterCents = accepting(/^[\d,]*(\.(\d{0,2}|\d\d0))?$/)
export const filterDigits = accepting(/^\d*$/)
/** Allows a point, which the form then objects to. If the key were refused, 12.5 would become 125. */
export const filterQuantity = accepting(/^[\d.,]*$/)
export const filterExpiry = accepting(/^[\d/.-]{0,10}$/)

/** The expiry field, the same in both forms that have one. */
export const EXPIRY_FIELD = {
  name: 'expiry',
  label: 'Expiry date (optional)',
  placeholder: 'YYYY-MM-DD',
  filter: filterExpiry,
} as const

export const costingOf = (touched: RecipeCosting | null, links: RecipeSelection[]): RecipeCosting =>
  touched ?? { enabled: links.length > 0, selections: links }

/** `links` are those that the form opened with; null when they could not be read. */
export function buildVariation(
  base: VariationDraft,
  values: VariationFormValues,
  links: RecipeSelection[] | null,
): VariationDraft {
  const { stock, expiry } = values
  const typed: VariationDraft = {
    ...base,
    name: values.name.trim(),
    price: parseAmount(values.price)!,
    cost_price: parseAmount(values.cost) ?? undefined,
    barcode: values.barcode.trim() || undefined,
    // An empty field clears only a date that was shown: this device may not have the stored one.
    expiry_date: readExpiry(expiry) ?? (expiry || (base.expiry_date ? null : base.expiry_date)),
    unit_id: values.unitId ?? undefined,
    stock_quantity: normalizeStockQuantity(stock.stock_quantity),
    stockChange: stock.stockChange,
  }
  const draft = withTracking(typed, values.trackStock)
  const isCostingUntouched = !values.costing && draft.cost_price === (base.cost_price ?? undefined)
  if (!links && isCostingUntouched) return draft
  return withRecipeCosting(draft, costingOf(values.costing, links ?? []), links ?? [])
}
