import { type FollowedTable, listen, type RowChange } from './shared-channel'

export type { RowChange }

export interface Burst {
  changes: RowChange[]
  /** The feed has just connected, for the first time or again. Earlier changes were not told. */
  mayHaveMissed: boolean
}

interface Feed {
  name: string
  tables: FollowedTable[]
  /** Changes that arrive while it runs wait for the next call. */
  onBurst: (burst: Burst) => unknown
  /** How long to collect, from the first change on. A steady stream of changes is answered too. */
  collectMs?: number
  /** "SUBSCRIBED", "CHANNEL_ERROR", "TIMED_OUT" or "CLOSED". */
  onStatus?: (status: string) => void
}

/**
 * Follows the changes of tables on the backend. Changes that come close together are handed over as one burst.
 * Returns the function that stops it.
 */
export function followChanges({ name, tables, onBurst, collectMs = 250, onStatus }: Feed): () => void {
  let waiting: Burst | null = null
  let isActive = true
  let isAnswering = false
  let timer: ReturnType<typeof setTimeout> | undefined

  function schedule() {
    if (isActive && waiting && !timer && !isAnswering) timer = setTimeout(answer, collectMs)
  }

  async function answer() {
    const burst = waiting!
    timer = undefined
    waiting = null
    isAnswering = true
    try {
      await onBurst(burst)
    } catch (error) {
      console.warn(`[ChangeFeed] ${name}: changes could not be applied:`, error)
    }
    isAnswering = false
    schedule()
  }

  function collect(change?: RowChange) {
    waiting ??= { changes: [], mayHaveMissed: false }
    if (change) waiting.changes.push(change)
    else waiting.mayHaveMissed = true
    schedule()
  }

  const stopListening = listen({ name, tables, onStatus, onChange: collect, onLive: () => collect() })

  return () => {
    isActive = false
    clearTimeout(timer)
    stopListening()
  }
}
