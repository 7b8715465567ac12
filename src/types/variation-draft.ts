import type { ItemVariation, VariationRecipeLink } from './catalog'
import type { StockMove } from './stock'

/** A variation in a form, with what the user has changed. */
export interface VariationDraft extends Omit<ItemVariation, 'stock_quantity'> {
  /** The stock in the form. Missing once tracking was switched off. */
  stock_quantity?: number
  /** Missing when it is unknown, as the device does not store it. */
  expiry_date?: string | null
  /** Not stored yet. */
  isNew?: boolean
  /** "counted" replaces the stored stock, when tracking begins. Moves are added to whatever the stock is by then. */
  stockChange?: 'counted' | StockMove[]
  /** The recipes before the user changed them. Without it, the stored ones stay, since not all could be read. */
  recipesBefore?: VariationRecipeLink[]
}
