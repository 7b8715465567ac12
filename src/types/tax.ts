/** Additive tax comes on top of the price, inclusive tax is part of it. */
export type TaxCollectionMethod = 'additive' | 'inclusive'

export interface Tax {
  id: string
  name: string
  /** Percent. */
  rate: number
  /** False: only items with a `TaxItem` are taxed. */
  apply_to_all: boolean
  collection_method: TaxCollectionMethod
  is_active: boolean
  user_id: string
  location_id: string | null
  created_at: string
  updated_at: string
}

export interface TaxItem {
  id: string
  tax_id: string
  item_id: string
  user_id: string
  location_id: string | null
  created_at: string
}
