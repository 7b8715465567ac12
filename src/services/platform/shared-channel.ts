import type { RealtimePostgresChangesPayload } from '@supabase/supabase-js'

import type { Database } from '@/types/database'

import { createSafeRealtimeChannelName } from './realtime-channels'
import { supabase } from './supabase'

export type RowChange = RealtimePostgresChangesPayload<Record<string, unknown>>

export interface FollowedTable {
  table: keyof Database['public']['Tables']
  /**
   * The backend takes one condition: "location_id=eq.…". Without one it checks each change for every listener of every
   * shop, and tells them all of deleted rows: null is for what is meant for everybody.
   */
  filter: string | null
  event?: 'INSERT' | 'UPDATE' | 'DELETE'
}

export interface Listener {
  name: string
  tables: FollowedTable[]
  onChange: (change: RowChange) => void
  /** For the first time or again: nobody told of what changed before. */
  onLive: () => void
  /** "SUBSCRIBED", "CHANNEL_ERROR", "TIMED_OUT" or "CLOSED". */
  onStatus?: (status: string) => void
}

// Each channel sends the sign-in token, once when it is joined and again whenever the token is renewed, and a start opens
// a dozen feeds. So those that begin together share one.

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

  /** Gives up this channel for others. */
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
        // Whoever wanted this has left, and a channel can't give up a single table: the others go on without it.
        else if (listeners.size > 0) move(gather)
      })
    }
  }
  // Joining the channel is not enough: the backend begins to follow the tables a moment later.
  channel.on('system', {}, ({ extension, status }) => {
    if (extension !== 'postgres_changes') return
    if (status === 'ok') [...listeners].forEach(({ onLive }) => onLive())
    // One table that the backend does not tell of silences all of a channel.
    else if (listeners.size > 1) move((rest) => rest.forEach((listener) => join(new Set([listener]))))
  })
  channel.subscribe((status) => {
    tellAll(status)
    // The backend closes the channel of a session that has ended. The client never joins one again after that.
    if (status === 'CLOSED' && listeners.size > 0) setTimeout(() => gather(listeners), REJOIN_MS)
  })
}

/** Gives the function that ends this. */
export function listen(listener: Listener): () => void {
  gather([listener])
  return () => leave.get(listener)?.()
}
