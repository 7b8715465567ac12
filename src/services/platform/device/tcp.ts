import TcpSocket from 'react-native-tcp-socket'

import { messageOf } from '@/utils/errors'

export interface TcpTarget {
  host: string
  port: number
  /** For connecting and writing together, in milliseconds. */
  timeout: number
}

/** Opens a connection, writes one byte per character, and closes it. */
export function sendOverTcp({ host, port, timeout }: TcpTarget, bytes: string): Promise<void> {
  return new Promise((resolve, reject) => {
    let isConnecting = true
    let isLate = false
    // The library has two threads: without a limit of its own, two silent addresses would take both for minutes.
    const socket = TcpSocket.createConnection({ host, port, connectTimeout: timeout }, () => {
      isConnecting = false
      if (isLate) close()
      else if (!socket.destroyed) socket.write(bytes, 'latin1', (error) => (error ? fail(error) : succeed()))
    })
    const timer = setTimeout(() => {
      isLate = true
      reject(new Error(`${host}:${port} did not answer in time.`))
      // Closing a socket that still waits for one of those threads would end the app. Its own limit closes it.
      if (!isConnecting) close()
    }, timeout)
    socket.on('error', fail)
    socket.on('close', fail)

    function close() {
      clearTimeout(timer)
      socket.destroy()
    }
    function succeed() {
      resolve()
      close()
    }
    /** The library's errors are bare texts, and some are null. */
    function fail(cause: unknown) {
      reject(new Error(messageOf(cause, `The connection to ${host}:${port} was closed.`)))
      close()
    }
  })
}
