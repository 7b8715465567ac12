import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'

import type { Context } from '../service'

export interface RealtimeService {
  /** Takes over a websocket handshake at /realtime/v1/websocket. */
  handleUpgrade(request: IncomingMessage, socket: Duplex, head: Buffer): void
  close(): Promise<void>
}

export async function createRealtimeService(_context: Context): Promise<RealtimeService> {
  return { handleUpgrade: (_request, socket) => socket.destroy(), close: async () => {} }
}
