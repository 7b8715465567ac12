import { createServer, type IncomingHttpHeaders } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'

export interface RecordedRequest {
  method: string
  /** With its query. */
  path: string
  headers: IncomingHttpHeaders
  text: string
  /** Undefined when the body is no JSON. */
  json: unknown
}

/** A body that is no string goes as JSON. "drop" cuts the connection, "hang" never answers. */
export type StandInAnswer =
  { status?: number; headers?: Record<string, string>; body?: unknown } | 'drop' | 'hang'

type Answering = (request: RecordedRequest) => StandInAnswer | Promise<StandInAnswer>

function parse(body: string): unknown {
  try {
    return JSON.parse(body)
  } catch {
    return undefined
  }
}

/** An outside service on a free port. It records each request, and answers 200 with `{}` unless told otherwise. */
export async function startStandIn(answering: Answering = () => ({})) {
  const requests: RecordedRequest[] = []
  const server = createServer(async (incoming, response) => {
    const sent = await text(incoming)
    const { method = '', url: path = '', headers } = incoming
    const request = { method, path, headers, text: sent, json: parse(sent) }
    requests.push(request)

    const answer = await answering(request)
    if (answer === 'hang') return
    if (answer === 'drop') return void incoming.socket.destroy()
    const { status = 200, body = {} } = answer
    const isText = typeof body === 'string'
    response.writeHead(status, {
      'content-type': isText ? 'text/plain' : 'application/json',
      ...answer.headers,
    })
    response.end(isText ? body : JSON.stringify(body))
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))

  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    requests,
    answerWith: (next: Answering) => void (answering = next),
    close() {
      server.closeAllConnections()
      return new Promise<void>((resolve) => server.close(() => resolve()))
    },
  }
}

export type StandIn = Awaited<ReturnType<typeof startStandIn>>
