import { json } from './service'

/** What a request gets instead of its answer. */
export type Failure = number | 'hang' | 'drop'

interface Fault {
  method: string | null
  path: RegExp
  /** Only requests of this account fail, so that parallel tests do not disturb each other. */
  user: string | null
  status: Failure
  times: number
}

/** Makes matching requests fail, so that tests can cut off the backend. */
export interface FaultBoard {
  /**
   * `POST` adds a fault: {path, status, method?, user?, times?}. `path` is the beginning of a path with its query,
   * and * stands for anything. `times` is 1 by default. A "drop" for the websocket's path also cuts open ones.
   * `DELETE` removes the faults of one account (`?user=`), or all.
   */
  change(request: Request): Promise<Response>
  /** What this request gets. Null: its usual answer. */
  take(method: string, path: string, user?: string): Failure | null
}

const isFailure = (value: unknown): value is Failure =>
  value === 'hang' || value === 'drop' || (Number(value) >= 400 && Number(value) < 600)

function parseFault(body: unknown): Fault | null {
  const { method, path, user, status, times = 1 } = Object(body) as Record<string, unknown>
  if (typeof path !== 'string' || !isFailure(status) || typeof times !== 'number') return null
  const pattern = path.split('*').map((part) => part.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'))
  return {
    method: typeof method === 'string' ? method.toUpperCase() : null,
    path: new RegExp(`^${pattern.join('.*')}`),
    user: typeof user === 'string' ? user : null,
    status,
    times,
  }
}

export function createFaultBoard(cutWebsockets: (user: string | null) => void): FaultBoard {
  let faults: Fault[] = []
  return {
    async change(request) {
      if (request.method === 'DELETE') {
        const user = new URL(request.url).searchParams.get('user')
        faults = faults.filter((fault) => user !== null && fault.user !== user)
        return json({ ok: true })
      }
      const fault = parseFault(await request.json())
      if (!fault) return json({ message: 'Expected {path, status: 400 to 599 | "hang" | "drop"}' }, 400)
      faults.push(fault)
      if (fault.status === 'drop' && fault.path.test('/realtime/v1/websocket')) cutWebsockets(fault.user)
      return json({ ok: true })
    },
    take(method, path, user) {
      const isHit = (fault: Fault) =>
        (fault.method ?? method) === method && (fault.user ?? user) === user && fault.path.test(path)
      const fault = faults.find((one) => one.times > 0 && isHit(one))
      if (!fault) return null
      fault.times -= 1
      return fault.status
    },
  }
}
