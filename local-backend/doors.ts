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
 * Why a request is refused, or null. Other machines cannot reach this server, but pages in this machine's browser
 * can. They show by their Origin, or by a Host name of their own that leads here.
 */
export function findRefusal(incoming: IncomingMessage): { status: number; message: string } | null {
  const { host, origin } = incoming.headers
  if (!isOnThisMachine(`http://${host}`) || (origin !== undefined && !isOnThisMachine(origin)))
    return { status: 403, message: 'Forbidden' }
  return isReadable(incoming) ? null : { status: 400, message: 'Bad Request' }
}
