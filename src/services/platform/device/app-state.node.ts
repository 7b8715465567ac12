let current = true
const listeners = new Set<(isInForeground: boolean) => void>()

export const isAppInForeground = (): boolean => current

export function onAppStateChange(listener: (isInForeground: boolean) => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** Tests call this, as Node has no foreground. */
export function reportAppState(isInForeground: boolean): void {
  current = isInForeground
  for (const listener of [...listeners]) listener(isInForeground)
}
