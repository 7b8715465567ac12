type Listener = () => void

const listeners = new Set<Listener>()

// Starting the app is the first interaction.
let lastInteractionAt = Date.now()

/** Somebody uses the register: the idle lock counts from now. */
export function notifyPosActivity(): void {
  lastInteractionAt = Date.now()
  for (const listener of [...listeners]) listener()
}

/** Epoch milliseconds, never in the future: the device's clock may have been turned back since. */
export const getLastPosInteractionAt = (): number => Math.min(lastInteractionAt, Date.now())

/** Returns the function that stops it. */
export function onPosActivity(listener: Listener): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}
