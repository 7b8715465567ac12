import TcpSocket from 'react-native-tcp-socket'

import { messageOf } from '@/utils/errors'

import type { Wire, WireEvents } from './wire'

export interface TcpTarget {
  host: string
  port: number
  /** For connecting, in milliseconds. */
  timeout: number
}

export function openTcp({ host, port, timeout }: TcpTarget, { onData, onEnd }: WireEvents): Promise<Wire> {
  return new Promise((resolve, reject) => {
    let isLate = false
    const socket = TcpSocket.createConnection({ host, port, connectTimeout: timeout }, () => {
      clearTimeout(timer)
      if (isLate) socket.destroy()
      else if (!socket.destroyed) resolve({ write, finish: () => void socket.end(), close })
    })
    // The library's time limit leaves out the search for the host's name. Closing a socket before that has ended
    // would crash the app, so a late one is closed when it connects.
    const timer = setTimeout(() => {
      isLate = true
      reject(new Error(`${host}:${port} did not answer in time.`))
    }, timeout + 500)
    socket.on('data', (chunk) => onData(typeof chunk === 'string' ? chunk : chunk.toString('latin1')))
    socket.on('end', () => onEnd())
    socket.on('close', (cause) => {
      refuse(cause)
      onEnd()
    })
    socket.on('error', (cause) => onEnd(refuse(cause)))

    /** The library's errors are plain texts or null. */
    function refuse(cause: unknown): Error {
      clearTimeout(timer)
      const error = new Error(messageOf(cause, `The connection to ${host}:${port} was closed.`))
      reject(error)
      return error
    }
    function write(bytes: string) {
      return new Promise<void>((written, failed) => {
        // Throws when the socket is already closed.
        socket.write(bytes, 'latin1', (error) => (error ? failed(new Error(messageOf(error))) : written()))
      })
    }
    function close() {
      socket.destroy()
    }
  })
}
