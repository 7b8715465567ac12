/*
 * Runs the whole local backend behind one HTTP server on 127.0.0.1. The database opens first, then
 * the server listens, and only then are the services created around a shared context that already
 * has the real address. A request passes refusals, fixed paths and faults on demand before it
 * reaches the service named in its path, and the service's Response is copied to Node's own
 * response. WebSocket upgrades skip that path and go to realtime after their own check for
 * refusals and faults. Closing goes the other way and ends with the database.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Readable, type Duplex } from 'node:stream'

import { createAuthService } from './auth'
import { openDatabase } from './database'
import { findRefusal } from './doors'
import { createFaultBoard, type Failure } from './faults'
import { createFunctionsService } from './functions'
import { mailbox } from './mailbox'
import { createRealtimeService } from './realtime'
import { createRestService } from './rest'
import { json, type Context, type Service } from './service'
import { createStorageService } from './storage'
import { startTimers } from './timers'
import { anonKey, readToken } from './tokens'

export interface BackendServer {
  url: string
  anonKey: string
  mailUrl: string
  context: Context
  close(): Promise<void>
}

const CORS = {
  'access-control-allow-origin': '*',
  'access-control-allow-methods': 'GET, HEAD, POST, PUT, PATCH, DELETE, OPTIONS',
  'access-control-expose-headers': '*, content-range, x-sb-error-code',
  'access-control-max-age': '86400',
  'cross-origin-resource-policy': 'cross-origin',
}

function toRequest(incoming: IncomingMessage, base: string): Request {
  const method = incoming.method ?? 'GET'
  const headers = new Headers()
  for (const [name, value] of Object.entries(incoming.headers)) {
    if (value !== undefined) headers.set(name, Array.isArray(value) ? value.join(', ') : value)
  }
  // Only the path and query are kept, so the request has the server's own origin even if the
  // client sent a full address.
  const { pathname, search } = new URL(incoming.url ?? '/', base)
  // The constructor of Request throws when a GET or HEAD has a body. For a body that is a stream,
  // Node requires `duplex` to be 'half'.
  const hasBody = method !== 'GET' && method !== 'HEAD'
  const body = hasBody ? (Readable.toWeb(incoming) as ReadableStream) : undefined
  return new Request(base + pathname + search, {
    method,
    headers,
    body,
    duplex: 'half',
  } as RequestInit)
}

async function answer(response: Response, outgoing: ServerResponse) {
  // The rest of a body that was too large is never read. On the same connection the next request would follow it.
  if (response.status === 413) outgoing.setHeader('connection', 'close')
  // CORS comes last, so its headers win over equal ones of a service.
  outgoing.writeHead(response.status, { ...Object.fromEntries(response.headers), ...CORS })
  outgoing.end(Buffer.from(await response.arrayBuffer()))
}

/** The claims of the signed-in user's token, else of the app's key. Null when it is expired or foreign. */
function callerOf(request: Request) {
  const bearer = request.headers.get('authorization')?.replace(/^bearer /i, '')
  // With `||` an empty bearer is passed over like a missing one.
  return readToken(bearer || request.headers.get('apikey') || anonKey)
}

const expired = (service: string) =>
  service === 'auth'
    ? json({ code: 'bad_jwt', message: 'invalid JWT: token is expired' }, 403)
    : json({ code: 'PGRST303', message: 'JWT expired' }, 401)

export interface ServerOptions {
  port: number
  /** The folder that stores everything between runs. With null everything is in memory, and tests can add faults. */
  dataDir: string | null
}

export async function startServer(options: ServerOptions): Promise<BackendServer> {
  const database = await openDatabase(options.dataDir ? `${options.dataDir}/database` : undefined)
  const context: Context = { database, url: '', dataDir: options.dataDir }
  // `realtime` gets its value further down. The callback may only run after that, since reading
  // the constant earlier throws.
  const faults = createFaultBoard((user) => realtime.cut(user))
  // Looked up anew for each request, so it can be filled after the server has begun to listen.
  const services: Record<string, Service> = {}

  async function handle(incoming: IncomingMessage): Promise<Response | Exclude<Failure, number>> {
    const refusal = findRefusal(incoming)
    if (refusal) return json({ message: refusal.message }, refusal.status)
    const request = toRequest(incoming, context.url)
    const url = new URL(request.url)
    // A browser sends no token with this preflight request, so it must be answered before callers
    // are checked. The headers it asks for are all allowed by repeating them.
    if (request.method === 'OPTIONS') {
      const asked = request.headers.get('access-control-request-headers') ?? '*'
      return new Response(null, { status: 204, headers: { 'access-control-allow-headers': asked } })
    }
    if (url.pathname === '/mail') return json(mailbox.list(url.searchParams.get('to')))
    if (url.pathname === '/health') return json({ ok: true })
    // With a data folder this path is not special and ends in the 404 below.
    if (url.pathname === '/test/faults' && !options.dataDir) return faults.change(request)

    const caller = callerOf(request)
    const fault = faults.take(request.method, url.pathname + url.search, caller?.sub)
    if (typeof fault === 'number') {
      const message = `Fault ${fault} on demand`
      // The service's own refusals have a code. Those of the hosting platform before it have none.
      return json(fault === 400 ? { code: 'P0001', message } : { message }, fault)
    }
    // What remains is 'drop' or 'hang', which the server's callback carries out: it destroys the
    // socket or leaves the request without an answer.
    if (fault) return fault

    // `/rest/v1/pos_items` gives the name 'rest' and the version 'v1', and the service receives
    // `/pos_items` as its path.
    const [, name = '', version] = url.pathname.split('/')
    const service = version === 'v1' ? services[name] : undefined
    if (!service) return json({ message: `Nothing answers at ${url.pathname}` }, 404)
    // A payment gateway sends its own token, so functions check their callers themselves.
    if (!caller && name !== 'functions') return expired(name)
    // Only functions get here without a caller, and they then see the role anon.
    return service({
      request,
      url,
      path: url.pathname.slice(`/${name}/v1`.length),
      caller: caller ?? { role: 'anon' },
    })
  }

  const server = createServer((incoming, outgoing) => {
    handle(incoming)
      .then((response) => {
        if (response === 'drop') incoming.socket.destroy()
        else if (response !== 'hang') return answer(response, outgoing)
      })
      .catch((error: unknown) => {
        // The query may contain the token of a mailed link.
        console.error(`${incoming.method} ${incoming.url?.split('?')[0]} failed:`, error)
        // Headers can be sent only once. After that, the error is just logged.
        if (!outgoing.headersSent) void answer(json({ message: String(error) }, 500), outgoing)
      })
  })
  // If the server closed an idle connection, a client's next request could get lost.
  server.keepAliveTimeout = 600_000
  await new Promise<void>((resolve, reject) => {
    // A failure to listen, such as a port in use, rejects the start instead of leaving it waiting.
    server.once('error', reject).listen(options.port, '127.0.0.1', resolve)
  })
  // With port 0 the system chooses a free one, so the real port is known only now. The services
  // created next find it in the context.
  context.url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`

  services.rest = createRestService(context)
  services.auth = createAuthService(context)
  services.storage = createStorageService(context)
  services.functions = createFunctionsService(context)
  const realtime = await createRealtimeService(context)
  services.realtime = realtime.service
  const stopTimers = startTimers(database)
  // closeAllConnections does not reach upgraded sockets, so they are remembered here until they
  // close.
  const upgraded = new Set<Duplex>()
  server.on('upgrade', (request, socket, head) => {
    upgraded.add(socket.once('close', () => upgraded.delete(socket)))
    // Without a listener, an error of the socket would be thrown and could end the process.
    socket.on('error', () => socket.destroy())
    const refusal = findRefusal(request)
    if (refusal) return void socket.end(`HTTP/1.1 ${refusal.status} ${refusal.message}\r\n\r\n`)
    // No user is passed here, unlike for ordinary requests. A 'hang' matches none of the branches
    // below, so the socket stays open and silent.
    const fault = faults.take('GET', request.url ?? '')
    if (fault === 'drop') socket.destroy()
    else if (typeof fault === 'number') socket.end(`HTTP/1.1 ${fault} Fault on demand\r\n\r\n`)
    else if (!fault) realtime.handleUpgrade(request, socket, head)
  })

  return {
    url: context.url,
    anonKey,
    mailUrl: `${context.url}/mail`,
    context,
    async close() {
      // Timers and realtime stop while the database is still open. The sockets must be destroyed
      // before the wait, because `server.close` calls back only when no connection is left.
      stopTimers()
      await realtime.close()
      for (const socket of upgraded) socket.destroy()
      server.closeAllConnections()
      await new Promise((resolve) => server.close(resolve))
      await database.close()
    },
  }
}
