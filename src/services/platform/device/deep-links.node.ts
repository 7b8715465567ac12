const listeners = new Set<(address: string) => void>()

export const createAppLink = (path: string): string => `zolva://${path}`

export function onDeepLink(listener: (address: string) => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** Tests call this to open an address with the app. */
export function openDeepLink(address: string): void {
  for (const listener of [...listeners]) listener(address)
}
