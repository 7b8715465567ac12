/** How a row on the device stands to the backend's: changed here, equal, or refused there. */
export type SyncStatus = 'pending' | 'synced' | 'conflict'

export type SyncOperation = 'insert' | 'update' | 'delete'

/** How an outbox row stands: waiting, given up, or settled. */
export type SyncQueueStatus = 'pending' | 'failed' | 'complete'

/** What one push of waiting catalog edits came to. */
export interface CatalogSyncResult {
  /** Those that have not left the outbox, failed ones among them. */
  pending: number
  /** Those that have left the outbox, superseded ones among them. */
  completed: number
  failed: number
  /** Those against which the backend held something newer. */
  superseded: number
}

/** How a sync run has renewed the catalog. */
export type CatalogRefresh = { mode: 'snapshot' } | { mode: 'delta'; applied: number; revision: number }

/** Catalog edits that wait in the outbox, and those given up. */
export interface CatalogQueueStatus {
  pending: number
  failed: number
}
