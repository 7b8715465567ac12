import type { RecipeSelection } from '@/services/domain/pos-service/recipe-cost'
import type { CatalogItem } from '@/types/catalog'
import type { ModifierGroup } from '@/types/modifier'
import { parseAmount } from '@/utils/amount'
import { normalizeStockQuantity } from '@/utils/stock-quantity'

import type { PosTile } from '../PosTileModal'
import {
  newVariationDraft,
  type RecipeCosting,
  toVariationDraft,
  type VariationDraft,
} from '../variation/variation-draft'
import { buildVariation } from '../variation/variation-form'

export interface ItemFormValues {
  name: string
  description: string
  tile: PosTile
  categoryId: string | null
  departmentId: string | null
  trackStock: boolean
  isTaxable: boolean
  /** Null until the user changes them. */
  groups: ModifierGroup[] | null
  /** The default one lacks what the other fields hold: `variationsOf` adds that. */
  variations: VariationDraft[]
  price: string
  cost: string
  barcode: string
  stock: string
  expiry: string
  unitId: string | null
  /** Null until the user touches the recipe section. */
  costing: RecipeCosting | null
}

export interface ItemFormKind {
  isCreating: boolean
  /** A screen of its own, not a layer over a list. */
  isRoute: boolean
}

/** Makes the default variation's id: call it once for an opened form. */
export const blankItemForm = (): ItemFormValues => ({
  name: '',
  description: '',
  price: '',
  cost: '',
  barcode: '',
  stock: '',
  expiry: '',
  categoryId: null,
  departmentId: null,
  unitId: null,
  groups: null,
  costing: null,
  tile: { imageUri: null, color: null, label: '' },
  trackStock: true,
  isTaxable: true,
  variations: [newVariationDraft({ is_default: true })],
})

export const findDefault = (variations: readonly VariationDraft[]): VariationDraft | undefined =>
  variations.find(({ is_default }) => is_default) ?? variations[0]

/** A new item with sizes may have no price of its own. It is then sold only by size, or it would cost nothing. */
export function offeredVariations(variations: readonly VariationDraft[]): VariationDraft[] {
  const lead = findDefault(variations)
  const isUnpriced = variations.length > 1 && lead?.isNew && !(lead.price > 0)
  return variations.filter((variation) => variation !== lead || !isUnpriced)
}

export const totalStockOf = (variations: readonly VariationDraft[]): number =>
  variations.reduce((sum, { stock_quantity }) => sum + normalizeStockQuantity(stock_quantity), 0)

export const storedVariationsOf = ({ variations = [] }: CatalogItem): VariationDraft[] =>
  variations.map(toVariationDraft).filter(({ is_active }) => is_active)

/** The first stock, as typed. */
export const readStock = (typed: string): number => normalizeStockQuantity(parseAmount(typed))

const fieldsOf = (variation: VariationDraft) => ({
  price: String(variation.price),
  cost: String(variation.cost_price ?? ''),
  barcode: variation.barcode ?? '',
  stock: String(variation.stock_quantity ?? ''),
  expiry: variation.expiry_date ?? '',
  unitId: variation.unit_id ?? null,
})

/** The price shown is the default variation's: that is what the till charges. */
export function toItemForm(item: CatalogItem, isRoute: boolean): ItemFormValues {
  const variations = storedVariationsOf(item)
  const lead = findDefault(variations)
  return {
    ...blankItemForm(),
    stock: String(item.stock_quantity ?? ''),
    ...(lead && fieldsOf(lead)),
    name: item.name,
    description: item.description ?? '',
    tile: { imageUri: item.image_url || null, color: item.tile_color || null, label: '' },
    categoryId: item.category_id ?? null,
    departmentId: item.department_id ?? null,
    trackStock: Boolean(item.track_stock ?? true) && (variations.length !== 1 || lead!.track_stock),
    isTaxable: Boolean(item.is_taxable ?? true),
    variations,
    price: String(lead?.price || (item.price ?? '')),
    barcode: lead?.barcode || (isRoute && item.barcode) || '',
    unitId: lead?.unit_id ?? item.unit_id ?? null,
  }
}

/** The item's own fields. Price and stock follow the variations instead. */
export const toItemFields = (values: ItemFormValues) => ({
  name: values.name,
  description: values.description,
  category_id: values.categoryId,
  department_id: values.departmentId,
  track_stock: values.trackStock,
  is_taxable: values.isTaxable,
  tile_color: values.tile.color,
  image_url: values.tile.imageUri,
})

/**
 * The variations as they would be saved now: the default one with what the form's fields say of it.
 * `links` are its recipes as the form shows them; null where it shows none, or could not read them.
 */
export function variationsOf(
  values: ItemFormValues,
  { isCreating, isRoute }: ItemFormKind,
  links: RecipeSelection[] | null,
): VariationDraft[] {
  const { variations } = values
  const lead = findDefault(variations)
  if (!lead) return []
  const areFieldsShown = variations.length === 1 || (isCreating && isRoute)
  const typed = areFieldsShown
    ? buildVariation(
        lead,
        {
          ...values,
          name: lead.name,
          price: String(parseAmount(values.price) ?? 0),
          cost: values.cost || (isRoute && !isCreating ? fieldsOf(lead).cost : ''),
          stock: isCreating ? { stock_quantity: readStock(values.stock) } : lead,
        },
        links,
      )
    : {
        ...lead,
        barcode: values.barcode.trim() || undefined,
        ...(isRoute && values.unitId && { unit_id: values.unitId }),
      }
  if (isRoute) typed.recipes = lead.recipes
  return variations.map((variation) => (variation === lead ? typed : variation))
}

/**
 * What changes in the form when its variations, `shown` by `variationsOf`, become `next`. One of them is always the
 * default, and the fields follow that one.
 */
export function followVariations(
  { trackStock }: Pick<ItemFormValues, 'trackStock'>,
  shown: readonly VariationDraft[],
  next: readonly VariationDraft[],
  { isRoute }: ItemFormKind,
): Partial<ItemFormValues> {
  const before = findDefault(shown)
  const lead = findDefault(next)
  if (!lead) return { variations: [] }
  const fieldsBefore = before && fieldsOf(before)
  // A field whose value stays the same keeps its text as it was typed.
  const fields = Object.entries(fieldsOf(lead)).filter(
    ([field, text]) => fieldsBefore?.[field as keyof typeof fieldsBefore] !== text,
  )
  // A variation can track stock only if its item does, and a sheet hides the item's switch by now.
  const beginsTracking = next.some(({ id, track_stock, stock_quantity = 0 }) => {
    const old = shown.find((one) => one.id === id)
    const isStocked = !isRoute && stock_quantity !== (old?.stock_quantity ?? 0)
    return track_stock && (old?.track_stock === false || isStocked)
  })
  return {
    ...Object.fromEntries(fields),
    ...(lead !== before && { costing: null }),
    trackStock: (trackStock || beginsTracking) && (next.length > 1 || lead.track_stock),
    variations: next.map((variation) => (variation === lead ? { ...lead, is_default: true } : variation)),
  }
}

export const isRestaurantType = (businessType?: string | null): boolean =>
  businessType?.toLowerCase() === 'restaurant'
