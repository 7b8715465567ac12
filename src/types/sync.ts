/** How a row on the device stands to the backend's: changed here, equal, or refused there. */
export type SyncStatus = 'pending' | 'synced' | 'conflict'

export type SyncOperation = 'insert' | 'update' | 'delete'
