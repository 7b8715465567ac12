import type { RealtimeChannel } from '@supabase/supabase-js'

import { supabase } from './supabase'

// Sender and receivers meet by a channel's name, and the client has one channel for each name. Removing it would cut
// off everybody on this device who uses it. So it is shared, and removed when the last of them lets go.

interface Holder {
  event?: string
  onMessage?: (payload: unknown) => void
}

const channels = new Map<string, { channel: RealtimeChannel; holders: Set<Holder> }>()

function open(name: string) {
  const holders = new Set<Holder>()
  const channel = supabase.channel(name).on('broadcast', { event: '*' }, ({ event, payload }) => {
    for (const holder of [...holders]) if (holder.event === event) holder.onMessage?.(payload)
  })
  return { channel, holders }
}

function hold(name: string, holder: Holder) {
  const { channel, holders } = channels.get(name) ?? open(name)
  channels.set(name, { channel, holders: holders.add(holder) })

  function release() {
    if (!holders.delete(holder) || holders.size > 0) return
    channels.delete(name)
    void supabase.removeChannel(channel)
  }
  return { channel, release }
}

/** Listens to what other devices send. Returns the function that stops it. */
export function followBroadcast(
  name: string,
  event: string,
  onMessage: (payload: unknown) => void,
): () => void {
  const { channel, release } = hold(name, { event, onMessage })
  // Does nothing on a channel that is already joined.
  channel.subscribe()
  return release
}

/** Throws when the message was not sent. */
export async function sendBroadcast(name: string, event: string, payload: object): Promise<void> {
  const { channel, release } = hold(name, {})
  try {
    const outcome = await channel.send({ type: 'broadcast', event, payload })
    if (outcome !== 'ok') throw new Error(`Broadcast ${event} was not sent: ${outcome}`)
  } finally {
    release()
  }
}
