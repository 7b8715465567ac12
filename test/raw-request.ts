import { connect } from 'node:net'

/** Sends a request as it is written, which no client would, and answers the status. `after` follows the answer. */
export function sendRaw(port: number, line: string, headers: object = {}, after?: Buffer): Promise<number> {
  const lines = Object.entries({ host: 'localhost', connection: 'close', ...headers }).map((header) =>
    header.join(': '),
  )
  return new Promise((resolve, reject) => {
    const socket = connect(port, '127.0.0.1').once('error', reject)
    let answer = ''
    socket.once('data', () => after && socket.end(after))
    socket.on('data', (bytes) => (answer += String(bytes)))
    socket.once('close', () => resolve(Number(answer.split(' ')[1])))
    socket.write([`${line} HTTP/1.1`, ...lines, '', ''].join('\r\n'))
  })
}
