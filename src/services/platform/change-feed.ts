import type { RealtimePostgresChangesPayload } from '@supabase/supabase-js'

import type { Database } from '@/types/database'

import { createSafeRealtimeChannelName } from './realtime-channels'
import { supabase } from './supabase'

export type RowChange = RealtimePostgresChangesPayload<Record<string, unknown>>

interface FollowedTable {
  table: keyof Database['public']['Tables']
  /**
   * The backend takes one condition: "location_id=eq.…". Without one it checks each change for every listener of every
   * shop, and tells them all of deleted rows: null is for what is meant for everybody.
   */
  filter: string | null
  event?: 'INSERT' | 'UPDATE' | 'DELETE'
}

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

  const channel = supabase.channel(createSafeRealtimeChannelName(name))
  for (const { event = '*', table, filter } of tables) {
    const feed = { event: event as '*', schema: 'public', table, ...(filter && { filter }) }
    channel.on('postgres_changes', feed, (change) => collect(change))
  }
  // Joining the channel is not enough: the backend begins to follow the tables a moment later.
  channel.on('system', {}, ({ extension, status }) => {
    if (extension === 'postgres_changes' && status === 'ok') collect()
  })
  channel.subscribe((status) => {
    if (isActive) onStatus?.(status)
  })

  return () => {
    isActive = false
    clearTimeout(timer)
    void supabase.removeChannel(channel)
  }
}
