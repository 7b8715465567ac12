/** Makes the next matching requests fail, so that tests can cut the backend off. Replaced by the real one. */
export interface FaultBoard {
  /** Adds a fault from the body of `POST /test/faults`. */
  add(body: unknown): void
  /** What to do with this request: null answers it as usual. */
  take(method: string, path: string): number | 'hang' | 'drop' | null
}

export function createFaultBoard(): FaultBoard {
  return { add() {}, take: () => null }
}
