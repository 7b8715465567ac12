import type { ItemVariation, VariationRecipeLink } from './catalog'
import type { StockMove } from './stock'

/** A variation while a form holds it, with what the user has done to it. */
export interface VariationDraft extends Omit<ItemVariation, 'stock_quantity'> {
  /** What the form shows. Absent once tracking was switched off. */
  stock_quantity?: number
  /** Absent where it is not known: the device keeps none. */
  expiry_date?: string | null
  /** Not stored yet. */
  isNew?: boolean
  /** Where tracking begins, the stock shown replaces the stored one. Else it moves from whatever it is by then. */
  stockChange?: 'counted' | StockMove[]
  /** Those that the user was shown before changing them. Absent, `recipes` are what could be read, and stay stored. */
  recipesBefore?: VariationRecipeLink[]
}
