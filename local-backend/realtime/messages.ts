/*
 * Handles what a websocket client sends: joins, leaves, new tokens, heartbeats and binary
 * broadcasts. Text frames are sorted by event and topic and get a reply that carries the
 * references of their frame, so the client can match it to its request. The channels themselves
 * live in the hub.
 */
import type { WebSocket } from 'ws'

import { readToken, type Claims } from '../tokens'
import { isDeaf, readFeeds } from './channels'
import { decodeBroadcast, decodeFrame, encodeFrame, type Frame } from './frames'
import type { Hub } from './hub'
import type { PublishedTable } from './tables'

interface JoinConfig {
  broadcast?: { ack?: boolean; self?: boolean }
  presence?: { enabled?: boolean }
  postgres_changes?: unknown
  private?: boolean
}

type Reference = Pick<Frame, 'topic' | 'ref' | 'joinRef'>

const reply = (socket: WebSocket, to: Reference, status: 'ok' | 'error', response: object = {}) =>
  socket.send(encodeFrame(to.topic, 'phx_reply', { status, response }, to))

/** Handles the messages of one connection. `connection` is its caller, until a message brings a token. */
export function createReceiver(hub: Hub, tables: PublishedTable[], socket: WebSocket, connection: Claims) {
  async function join(frame: Frame) {
    const { topic, joinRef, payload } = frame
    const config = (payload.config ?? {}) as JoinConfig
    // A token sent with the join counts for this channel only. If it cannot be read, the join is
    // refused and does not fall back to the claims of the connection.
    const caller = payload.access_token ? readToken(String(payload.access_token)) : connection
    if (!caller) return reply(socket, frame, 'error', { reason: 'InvalidJWTToken: Token has expired' })
    // Private topics need their own rules, which this backend lacks.
    if (config.private) {
      const reason = 'Unauthorized: You do not have permissions to read from this Channel topic'
      return reply(socket, frame, 'error', { reason })
    }

    const feeds = readFeeds(config.postgres_changes)
    const { self: hearsItself = false, ack: wantsReceipts = false } = config.broadcast ?? {}
    // Awaited before the reply, so that a client which hears `ok` can change a row and rely on its
    // table being followed.
    await hub.join({ socket, topic, joinRef, caller, feeds, hearsItself, wantsReceipts })
    const postgresChanges = feeds.map(({ condition: _, ...feed }) => feed)
    reply(socket, frame, 'ok', { postgres_changes: postgresChanges })
    if (config.presence?.enabled) socket.send(encodeFrame(topic, 'presence_state', {}))
    if (feeds.length === 0) return
    // One deaf feed turns the whole status into an error, although the channel has already joined
    // with all its feeds.
    const deaf = feeds.find((feed) => isDeaf(feed, tables))
    const status = deaf
      ? {
          status: 'error',
          message: `Unable to subscribe to changes with given parameters. Please check Realtime is enabled for the given connect parameters: [event: ${deaf.event}, schema: ${deaf.schema}, table: ${deaf.table}, filter: ${deaf.filter}]`,
        }
      : { status: 'ok', message: 'Subscribed to PostgreSQL' }
    const channel = topic.replace(/^realtime:/, '')
    socket.send(encodeFrame(topic, 'system', { extension: 'postgres_changes', channel, ...status }))
  }

  async function receiveFrame(frame: Frame) {
    const { topic, event, payload } = frame
    if (event === 'phx_join') return join(frame)
    // Phoenix clients send their heartbeats on this topic. It belongs to no channel, so it must be
    // answered before the lookup below.
    if (topic === 'phoenix') return reply(socket, frame, 'ok')
    const channel = hub.find(socket, topic)
    if (!channel) return reply(socket, frame, 'error', { reason: 'unmatched topic' })
    // Without a valid token the device is signed out, and must get no more of the account's changes.
    if (event === 'access_token') channel.caller = readToken(String(payload.access_token)) ?? { role: 'anon' }
    // The reply that follows needs only the references of the frame, so it still goes out after
    // the channel is gone.
    if (event === 'phx_leave') await hub.leave(socket, topic)
    reply(socket, frame, 'ok')
  }

  function receiveBroadcast(bytes: Buffer) {
    const message = decodeBroadcast(bytes)
    // Only a connection that has joined the topic may broadcast on it. Anything else is dropped
    // without a reply.
    const sender = message && hub.find(socket, message.topic)
    if (!message || !sender) return
    hub.broadcast(message, sender)
    if (sender.wantsReceipts) reply(socket, message, 'ok')
  }

  return async (data: Buffer, isBinary: boolean) =>
    isBinary ? receiveBroadcast(data) : receiveFrame(decodeFrame(data.toString()))
}
