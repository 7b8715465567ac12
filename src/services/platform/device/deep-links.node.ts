const listeners = new Set<(address: string) => void>()

export const createAppLink = (path: string): string => `zolva://${path}`

export function onDeepLink(listener: (address: string) => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** Nothing opens addresses with this app on Node: whoever runs it there does. */
export function openDeepLink(address: string): void {
  for (const listener of [...listeners]) listener(address)
}
