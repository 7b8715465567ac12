import { type FollowedTable, listen, type RowChange } from './shared-channel'

export type { RowChange }

export interface Burst {
  changes: RowChange[]
  /** The feed has just become live, for the first time or again: nobody told of what changed before. */
  mayHaveMissed: boolean
}

interface Feed {
  name: string
  tables: FollowedTable[]
  /** Never runs twice at once: what arrives meanwhile is the next burst. */
  onBurst: (burst: Burst) => unknown
  /** Counted from the first change, so that a steady stream of changes is answered too. */
  collectMs?: number
  /** "SUBSCRIBED", "CHANNEL_ERROR", "TIMED_OUT" or "CLOSED". */
  onStatus?: (status: string) => void
}

/** Follows the changes of tables on the backend, a burst of them as one. Gives the function that ends this. */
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
