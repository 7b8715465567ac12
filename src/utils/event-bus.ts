type Listener<Payload> = (payload: Payload) => unknown

type Sending<Events, Answer> = <Name extends keyof Events>(
  name: Name,
  ...payload: undefined extends Events[Name] ? [Events[Name]?] : [Events[Name]]
) => Answer

export interface EventBus<Events> {
  emit: Sending<Events, void>
  /** Like `emit`, and returns whether somebody has taken it. A listener that returns false has not. */
  offer: Sending<Events, boolean>
  /** Returns the function that stops listening. */
  on<Name extends keyof Events>(name: Name, listener: Listener<Events[Name]>): () => void
}

/** Connects parts of the app that may not import each other. If a listener fails, the others still run. */
export function createEventBus<Events>(): EventBus<Events> {
  const listeners = new Map<keyof Events, Set<Listener<never>>>()
  const offer: Sending<Events, boolean> = (name, ...[payload]) => {
    let isTaken = false
    for (const listener of [...(listeners.get(name) ?? [])]) {
      try {
        if (listener(payload as never) !== false) isTaken = true
      } catch (error) {
        console.error(`A listener of "${String(name)}" failed:`, error)
      }
    }
    return isTaken
  }
  return {
    emit: offer,
    offer,
    on(name, listener) {
      const set = listeners.get(name) ?? new Set()
      listeners.set(name, set.add(listener as Listener<never>))
      return () => void set.delete(listener as Listener<never>)
    },
  }
}
