import { createConnection } from 'node:net'

import type { TcpTarget } from './tcp'
import type { Wire, WireEvents } from './wire'

export function openTcp({ host, port, timeout }: TcpTarget, { onData, onEnd }: WireEvents): Promise<Wire> {
  return new Promise((resolve, reject) => {
    const socket = createConnection({ host, port, allowHalfOpen: true })
    const timer = setTimeout(
      () => socket.destroy(new Error(`${host}:${port} did not answer in time.`)),
      timeout,
    )
    socket.on('data', (chunk) => onData(chunk.toString('latin1')))
    socket.on('error', (error) => {
      reject(new Error(error.message))
      onEnd(error)
    })
    for (const event of ['end', 'close']) socket.on(event, () => onEnd())
    socket.on('close', () => clearTimeout(timer))
    socket.on('connect', () => {
      clearTimeout(timer)
      resolve({
        write: (bytes) =>
          new Promise((written, failed) =>
            socket.write(bytes, 'latin1', (error) => (error ? failed(new Error(error.message)) : written())),
          ),
        finish: () => void socket.end(),
        close: () => void socket.destroy(),
      })
    })
  })
}
