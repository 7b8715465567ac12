import type { SyncStatus } from './sync'

interface CatalogRow {
  id: string
  created_at?: string | null
  updated_at?: string | null
  /** Only on rows read from this device. */
  sync_status?: SyncStatus
}

export interface CatalogItem extends CatalogRow {
  name: string
  description?: string | null
  price: number
  category_id?: string | null
  department_id?: string | null
  location_id?: string | null
  image_url?: string | null
  barcode?: string | null
  stock_keeping_unit?: string | null
  stock_quantity: number
  tile_color?: string | null
  /** The owner's account. */
  user_id: string
  /** False: deleted by the shop, but still there for earlier sales. */
  is_active: boolean
  track_stock: boolean
  is_taxable: boolean
  recipe_id?: string | null
  recipe_auto_deplete: boolean
  unit_id?: string | null
  variations?: ItemVariation[]
  category?: Partial<Category> | null
}

/** One sellable variant of an item; every item has at least one. */
export interface ItemVariation extends CatalogRow {
  item_id: string
  name: string
  price: number
  stock_quantity: number
  is_default: boolean
  is_active: boolean
  track_stock: boolean
  barcode?: string | null
  cost_price?: number | null
  cost_mode?: CostMode | null
  unit_id?: string | null
  recipe_id?: string | null
  user_id?: string | null
  location_id?: string | null
  sku?: string | null
  gtin?: string | null
  recipes?: VariationRecipeLink[]
}

/** Whether a variation's cost follows its recipes or was entered by hand. */
export type CostMode = 'auto_recipe' | 'manual_override'

export interface VariationRecipeLink {
  recipe_id: string
  quantity_used: number
  recipe?: Recipe | null
}

/** An ingredient or prepared component. */
export interface Recipe {
  id: string
  name: string
  cost: number
  quantity: number
  unit_id?: string | null
  unit?: Unit | null
  user_id: string
  is_active: boolean
  description?: string | null
  current_stock?: number | null
}

export interface Category extends CatalogRow {
  name: string
  description?: string | null
  /** Null for a top-level category. */
  parent_id?: string | null
  icon_name?: string | null
  tile_color?: string | null
  user_id: string
  location_id?: string | null
  department_id?: string | null
  is_active: boolean
  /** Its children, when it stands in a tree. */
  subcategories?: Category[]
}

export interface Department extends CatalogRow {
  name: string
  description?: string | null
  user_id: string
  location_id?: string | null
  is_active: boolean
  is_default?: boolean
  tile_color?: string | null
  itemCount?: number
  teamMemberCount?: number
}

/** "Count", "Weight", "Volume", "Length", "Area", "Time", or "Custom" for the shop's own. */
export type UnitCategory = string

export interface Unit extends CatalogRow {
  name: string
  abbreviation: string
  /** The backend's system units belong to nobody. On the device every unit has an owner. */
  user_id?: string | null
  is_system: boolean
  is_active: boolean
  category?: UnitCategory | null
  /** Decimals of a quantity in this unit. */
  precision?: number | null
  location_id?: string | null
  track_stock?: boolean
}

/** The variable types have no amount. It is entered at the sale. */
export type DiscountType = 'percentage' | 'amount' | 'variable_percentage' | 'variable_amount'

export interface Discount extends CatalogRow {
  user_id: string
  name: string
  type: DiscountType
  /** Percent or money, by type. */
  amount: number | null
  apply_after_tax: boolean
  requires_passcode: boolean
  is_active: boolean
  location_id?: string | null
  /** As shown, in the shop's currency. */
  displayValue?: string
}
