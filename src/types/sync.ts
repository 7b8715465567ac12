/** Whether a row on the device was changed here, equals the backend's, or was refused there. */
export type SyncStatus = 'pending' | 'synced' | 'conflict'

export type SyncOperation = 'insert' | 'update' | 'delete'

/** Waiting, given up, or done. */
export type SyncQueueStatus = 'pending' | 'failed' | 'complete'

/** The result of sending the waiting catalog edits. */
export interface CatalogSyncResult {
  /** Still in the outbox, including failed ones. */
  pending: number
  /** No longer in the outbox, including superseded ones. */
  completed: number
  failed: number
  /** Dropped, because the backend had a newer change. */
  superseded: number
}

/** How a sync run has refreshed the catalog. */
export type CatalogRefresh = { mode: 'snapshot' } | { mode: 'delta'; applied: number; revision: number }

/** How many catalog edits wait in the outbox, and how many were given up. */
export interface CatalogQueueStatus {
  pending: number
  failed: number
}
