import type { CatalogItem, Category, Department, Discount, Unit } from './catalog'

export const CATALOG_SNAPSHOT_SCHEMA_VERSION = 1

/** The whole active catalog of one owner at one location, as fetched at one time. */
export interface CatalogSnapshot {
  schemaVersion: number
  /** "<epoch ms>-<checksum>" */
  generation: string
  fetchedAt: string
  checksum: string
  userId: string
  locationId: string
  categories: Category[]
  departments: Department[]
  /** Each with its active variations. */
  items: CatalogItem[]
  units: Unit[]
  discounts: Discount[]
}

/** What was last committed for a location. */
export interface CatalogGeneration {
  userId: string
  locationId: string
  generation: string
  schemaVersion: number
  checksum: string
  /** Time of the commit. */
  validatedAt: string
  itemCount: number
  variationCount: number
  categoryCount: number
  departmentCount: number
  unitCount: number
  discountCount: number
}

export interface CatalogCommitResult {
  generation: CatalogGeneration
  /** With the edits that still wait on this device laid over the fetched rows. */
  snapshot: CatalogSnapshot
}
