import type { RealtimePostgresChangesPayload } from '@supabase/supabase-js'

import type { Database } from '@/types/database'

import { createSafeRealtimeChannelName } from './realtime-channels'
import { supabase } from './supabase'

export type RowChange = RealtimePostgresChangesPayload<Record<string, unknown>>

export interface FollowedTable {
  table: keyof Database['public']['Tables']
  /**
   * One condition, such as "location_id=eq.…". With null the backend checks every change for every listener of every
   * shop, and tells all of them of deleted rows. So null is only for tables that are meant for everybody.
   */
  filter: string | null
  event?: 'INSERT' | 'UPDATE' | 'DELETE'
}

export interface Listener {
  name: string
  tables: FollowedTable[]
  onChange: (change: RowChange) => void
  /** The feed has just connected, for the first time or again. Earlier changes were not told. */
  onLive: () => void
  /** "SUBSCRIBED", "CHANNEL_ERROR", "TIMED_OUT" or "CLOSED". */
  onStatus?: (status: string) => void
}

// A start opens a dozen feeds. Each channel sends the sign-in token when it is joined and whenever the token is
// renewed. So feeds that begin within a second share one channel.

const GATHER_MS = 1000
const REJOIN_MS = 10_000

let gathered = new Set<Listener>()
let timer: ReturnType<typeof setTimeout> | undefined
const leave = new WeakMap<Listener, () => void>()

function gather(listeners: Iterable<Listener>) {
  for (const listener of listeners) {
    gathered.add(listener)
    leave.set(listener, () => gathered.delete(listener))
  }
  clearTimeout(timer)
  timer = setTimeout(() => {
    const together = gathered
    gathered = new Set()
    if (together.size > 0) join(together)
  }, GATHER_MS)
}

function join(listeners: Set<Listener>) {
  const [first] = listeners
  const channel = supabase.channel(createSafeRealtimeChannelName(first!.name))
  const close = () => void supabase.removeChannel(channel)
  const tellAll = (status: string) => [...listeners].forEach(({ onStatus }) => onStatus?.(status))

  /** Closes this channel. Its listeners go on in others. */
  function move(onwards: (rest: Set<Listener>) => void) {
    const rest = new Set(listeners)
    listeners.clear()
    close()
    rest.forEach(({ onStatus }) => onStatus?.('CLOSED'))
    onwards(rest)
  }

  for (const listener of listeners) {
    leave.set(listener, () => {
      if (listeners.delete(listener) && listeners.size === 0) close()
    })
    for (const { event = '*', table, filter } of listener.tables) {
      const feed = { event: event as '*', schema: 'public', table, ...(filter && { filter }) }
      channel.on('postgres_changes', feed, (change) => {
        if (listeners.has(listener)) listener.onChange(change)
        // This table's listener has left, and a channel can't drop one table. The others move to a new channel.
        else if (listeners.size > 0) move(gather)
      })
    }
  }
  // The backend begins to follow the tables a moment after the channel is joined.
  channel.on('system', {}, ({ extension, status }) => {
    if (extension !== 'postgres_changes') return
    if (status === 'ok') [...listeners].forEach(({ onLive }) => onLive())
    // If the backend does not follow one of the tables, all of the channel is silent. So each listener gets its own.
    else if (listeners.size > 1) move((rest) => rest.forEach((listener) => join(new Set([listener]))))
  })
  channel.subscribe((status) => {
    tellAll(status)
    // The backend closes the channel when the session ends. The client never rejoins it by itself.
    if (status === 'CLOSED' && listeners.size > 0) setTimeout(() => gather(listeners), REJOIN_MS)
  })
}

/** Returns the function that stops it. */
export function listen(listener: Listener): () => void {
  gather([listener])
  return () => leave.get(listener)?.()
}
