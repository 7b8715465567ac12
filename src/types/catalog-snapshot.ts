import type { CatalogItem, Category, Department, Discount, Unit } from './catalog'

export const CATALOG_SNAPSHOT_SCHEMA_VERSION = 1

/** The whole active catalog of one owner at one location, as fetched at one time. */
export interface CatalogSnapshot {
  schemaVersion: number
  /** "<epoch ms>-<checksum>" */
  generation: string
  fetchedAt: string
  checksum: string
  /** From where a later read of changes continues. Without it, that read is of the whole catalog. */
  readTo?: string | null
  /** Without it the lists are the whole catalog, with it only what is new or changed. */
  changes?: CatalogChanges
  userId: string
  locationId: string
  categories: Category[]
  departments: Department[]
  /** Each with its active variations. */
  items: CatalogItem[]
  units: Unit[]
  discounts: Discount[]
}

export interface CatalogChanges {
  /** The `readTo` of the read before. */
  since: string
  /** Ids that were read whether changed or not, because this device had changed them. */
  touchedIds: readonly string[]
  /** Ids, from any list, that are no longer in the catalog. */
  gone: readonly string[]
  /** How many rows the backend's catalog has now, by table. */
  counts: Readonly<Record<string, number>>
}

/** What was last committed for a location. */
export interface CatalogGeneration {
  userId: string
  locationId: string
  generation: string
  schemaVersion: number
  checksum: string
  readTo?: string | null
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
  /** In the order of the screen, with the edits that still wait on this device applied. */
  snapshot: CatalogSnapshot
}
