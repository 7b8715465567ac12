import type { RealtimeChannel } from '@supabase/supabase-js'

import { supabase } from './supabase'

// Sender and receivers meet by a channel's name, and the client has one channel for a name: whoever removed it would
// end it for all. So it is shared here, and ended by its last holder.

interface Holder {
  event?: string
  onMessage?: (payload: unknown) => void
}

const held = new Map<string, { channel: RealtimeChannel; holders: Set<Holder> }>()

function open(name: string) {
  const holders = new Set<Holder>()
  const channel = supabase.channel(name).on('broadcast', { event: '*' }, ({ event, payload }) => {
    for (const holder of [...holders]) if (holder.event === event) holder.onMessage?.(payload)
  })
  return { channel, holders }
}

function hold(name: string, holder: Holder) {
  const { channel, holders } = held.get(name) ?? open(name)
  held.set(name, { channel, holders: holders.add(holder) })

  function release() {
    if (!holders.delete(holder) || holders.size > 0) return
    held.delete(name)
    void supabase.removeChannel(channel)
  }
  return { channel, release }
}

/** Hears what other devices send. Gives the function that ends this. */
export function followBroadcast(
  name: string,
  event: string,
  onMessage: (payload: unknown) => void,
): () => void {
  const { channel, release } = hold(name, { event, onMessage })
  // Does nothing when an earlier holder has joined it.
  channel.subscribe()
  return release
}

/** Over the socket if the channel is joined, else as a request. Throws when the message did not leave. */
export async function sendBroadcast(name: string, event: string, payload: object): Promise<void> {
  const { channel, release } = hold(name, {})
  try {
    const outcome = await channel.send({ type: 'broadcast', event, payload })
    if (outcome !== 'ok') throw new Error(`Broadcast ${event} was not sent: ${outcome}`)
  } finally {
    release()
  }
}
