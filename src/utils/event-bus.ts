type Listener<Payload> = (payload: Payload) => void

export interface EventBus<Events> {
  emit<Name extends keyof Events>(
    name: Name,
    ...payload: undefined extends Events[Name] ? [Events[Name]?] : [Events[Name]]
  ): void
  /** Gives the function that stops listening. */
  on<Name extends keyof Events>(name: Name, listener: Listener<Events[Name]>): () => void
}

/** A typed bus between parts that may not import each other. A listener that fails does not stop the others. */
export function createEventBus<Events>(): EventBus<Events> {
  const listeners = new Map<keyof Events, Set<Listener<never>>>()
  return {
    emit(name, ...[payload]) {
      for (const listener of [...(listeners.get(name) ?? [])]) {
        try {
          listener(payload as never)
        } catch (error) {
          console.error(`A listener of "${String(name)}" failed:`, error)
        }
      }
    },
    on(name, listener) {
      const set = listeners.get(name) ?? new Set()
      listeners.set(name, set.add(listener as Listener<never>))
      return () => void set.delete(listener as Listener<never>)
    },
  }
}
