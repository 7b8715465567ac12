/*
 * Sets up the realtime service: it prepares the published tables, creates a hub for them, starts
 * following changes, and takes over websocket handshakes from an HTTP server. Each accepted socket
 * gets its own receiver, while the one hub is shared by the sockets, the plain-request broadcasts
 * and the change follower.
 */
import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'

import { WebSocketServer, type WebSocket } from 'ws'

import type { Context, Service } from '../service'
import { readToken, type Claims } from '../tokens'
import { createBroadcastService } from './broadcasts'
import { followChanges } from './changes'
import { createHub } from './hub'
import { createReceiver } from './messages'
import { preparePublishedTables } from './tables'

export interface RealtimeService {
  /** Takes over a websocket handshake at /realtime/v1/websocket. */
  handleUpgrade(request: IncomingMessage, socket: Duplex, head: Buffer): void
  /** Broadcasts sent by plain requests. */
  service: Service
  /** Cuts the connections of one account, or all, as a lost network does. */
  cut(user: string | null): void
  close(): Promise<void>
}

export async function createRealtimeService({ database }: Context): Promise<RealtimeService> {
  const tables = await preparePublishedTables(database)
  const hub = createHub(database, tables)
  // The list is passed as a function, because joins and leaves replace the array. An array taken
  // here would stay empty.
  const stopFollowing = await followChanges(database, tables, hub.list)
  const sockets = new WebSocketServer({ noServer: true })

  function connect(socket: WebSocket, claims: Claims) {
    const receive = createReceiver(hub, tables, socket, claims)
    const report = (error: unknown) => console.error('A realtime message failed:', error)
    // A message that fails is logged, and the connection stays open for the next one.
    socket.on('message', (data: Buffer, isBinary) => void receive(data, isBinary).catch(report))
    // A frame that breaks the protocol closes its connection. Without a listener the whole process would end.
    socket.on('error', report)
    socket.on('close', () => void hub.leave(socket).catch(report))
  }

  return {
    handleUpgrade(request, socket, head) {
      const url = new URL(request.url ?? '/', 'http://localhost')
      const claims = readToken(url.searchParams.get('apikey') ?? '')
      if (claims && url.pathname === '/realtime/v1/websocket')
        sockets.handleUpgrade(request, socket, head, (opened) => connect(opened, claims))
      else socket.end('HTTP/1.1 403 Forbidden\r\n\r\n')
    },
    service: createBroadcastService(hub),
    cut(user) {
      for (const socket of sockets.clients) {
        // A connection belongs to an account only through its channels. One that has joined
        // nothing is therefore cut only when `user` is null.
        const isOwn = hub.list().some((channel) => channel.socket === socket && channel.caller.sub === user)
        if (user === null || isOwn) socket.terminate()
      }
    },
    async close() {
      await stopFollowing()
      for (const socket of sockets.clients) socket.terminate()
    },
  }
}
