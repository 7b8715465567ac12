let isForcedOffline = false

/** While true, the whole app behaves as if offline. It is not saved: every start begins with false. */
export const isForcedOfflineModeEnabled = (): boolean => isForcedOffline

export function setForcedOfflineMode(value: boolean): void {
  isForcedOffline = Boolean(value)
}
