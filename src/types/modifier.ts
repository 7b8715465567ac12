/** An add-on has a price. A modifier tells the kitchen how to prepare the item. */
export type ModifierGroupType = 'addon' | 'modifier'

/** A choice that the cashier makes when an item goes into the cart. */
export interface ModifierGroup {
  id: string
  name: string
  user_id: string
  location_id?: string | null
  type: ModifierGroupType
  min_selection: number
  /** Null: no limit. */
  max_selection: number | null
  is_required: boolean
  sort_order: number
  is_active: boolean
  created_at?: string | null
  updated_at?: string | null
  options: ModifierOption[]
  /** How many items have the group; only on lists read from the backend. */
  itemCount?: number
}

export interface ModifierOption {
  id: string
  group_id: string
  user_id: string
  name: string
  price: number
  is_default: boolean
  sort_order: number
  is_active: boolean
  created_at?: string | null
  updated_at?: string | null
}
