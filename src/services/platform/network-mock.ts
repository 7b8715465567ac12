let isForcedOffline = false

/** While true, the whole system behaves as offline. It is never kept: every launch starts with false. */
export const isForcedOfflineModeEnabled = (): boolean => isForcedOffline

export function setForcedOfflineMode(value: boolean): void {
  isForcedOffline = Boolean(value)
}
