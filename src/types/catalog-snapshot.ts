import type { CatalogItem, Category, Department, Discount, Unit } from './catalog'

export const CATALOG_SNAPSHOT_SCHEMA_VERSION = 1

/** The whole active catalog of one owner at one location, as fetched at one time. */
export interface CatalogSnapshot {
  schemaVersion: number
  /** "<epoch ms>-<checksum>" */
  generation: string
  fetchedAt: string
  checksum: string
  /** Where a later read of what has changed goes on. Without it, that read is of the whole. */
  readTo?: string | null
  /** The whole catalog, unless these are given: then the lists hold only what is new or changed. */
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
  /** The `readTo` of the read that these follow. */
  since: string
  /** Ids that were asked for whether changed or not: this device had written them. */
  asked: readonly string[]
  /** Ids that the catalog does not have any more, of any list. */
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
  /** In the order of showing, with the edits that still wait on this device laid over the fetched rows. */
  snapshot: CatalogSnapshot
}
