import type { IncomingMessage } from 'node:http'

const THIS_MACHINE = ['localhost', '127.0.0.1', '[::1]']

const isOnThisMachine = (address: string) =>
  URL.canParse(address) && THIS_MACHINE.includes(new URL(address).hostname)

function isReadable({ method = '', url = '' }: IncomingMessage): boolean {
  try {
    decodeURIComponent(new URL(url, 'http://localhost').pathname)
  } catch {
    return false
  }
  return ['GET', 'HEAD', 'POST', 'PUT', 'PATCH', 'DELETE', 'OPTIONS'].includes(method)
}

/**
 * Why a request is not let in, or null. Listening on loopback keeps other machines out, but not the pages in this
 * one's browser: those tell their Origin, or come under a Host of their own that resolves to this machine.
 */
export function findRefusal(incoming: IncomingMessage): { status: number; message: string } | null {
  const { host, origin } = incoming.headers
  if (!isOnThisMachine(`http://${host}`) || (origin !== undefined && !isOnThisMachine(origin)))
    return { status: 403, message: 'Forbidden' }
  return isReadable(incoming) ? null : { status: 400, message: 'Bad Request' }
}
