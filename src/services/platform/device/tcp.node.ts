import { createConnection } from 'node:net'

import type { TcpTarget } from './tcp'

/** How long the other side gets to hang up, or to reset the connection, after the last byte. */
const HANG_UP_MS = 1000

export function sendOverTcp({ host, port, timeout }: TcpTarget, bytes: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const socket = createConnection({ host, port, timeout }, () => socket.end(bytes, 'latin1'))
    socket.resume()
    socket.on('finish', () => socket.setTimeout(HANG_UP_MS))
    socket.on('timeout', () =>
      socket.destroy(
        socket.writableFinished ? undefined : new Error(`${host}:${port} did not answer in time.`),
      ),
    )
    socket.on('error', (error) => reject(new Error(error.message)))
    socket.on('close', () => resolve())
  })
}
