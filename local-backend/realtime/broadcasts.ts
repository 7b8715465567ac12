/*
 * Lets a client broadcast without a websocket, by passing the messages of a POST to the hub. Both
 * forms put `realtime:` before the topic and answer 202 without a body.
 */
import { json, type Service } from '../service'
import type { Hub } from './hub'

/** Broadcasts by plain requests: `/api/broadcast` takes a list, `/api/broadcast/<topic>/events/<event>` one. */
export const createBroadcastService =
  (hub: Hub): Service =>
  async ({ request, path }) => {
    // `/api/broadcast/room/events/move` gives the topic `room` and the event `move`. Decoding
    // comes after the split, so an escaped slash stays inside its topic.
    const [, api, name, topic, , event] = path.split('/').map(decodeURIComponent)
    if (request.method !== 'POST' || `${api}/${name}` !== 'api/broadcast')
      return json({ message: `Nothing answers at ${path}` }, 404)
    if (topic && event) {
      const isJson = request.headers.get('content-type')?.startsWith('application/json') ?? false
      const payload = Buffer.from(await request.arrayBuffer())
      hub.broadcast({ topic: `realtime:${topic}`, event, isJson, payload })
      return new Response(null, { status: 202 })
    }
    const { messages } = (await request.json()) as {
      messages: { topic: string; event: string; payload?: unknown }[]
    }
    for (const message of messages) {
      // A message without a payload is sent as an empty object.
      const payload = Buffer.from(JSON.stringify(message.payload ?? {}))
      hub.broadcast({ topic: `realtime:${message.topic}`, event: message.event, isJson: true, payload })
    }
    return new Response(null, { status: 202 })
  }
