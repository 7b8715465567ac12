import Database from 'better-sqlite3'

import { reportNetworkState } from '@/services/platform/device/network-state.node'

// What a driven register suffers. Import this file before anything of the app opens a file or sends a request.

export interface Mishaps {
  /**
   * What becomes of the next requests: lost on the way there, or on the way back when the backend has done its part.
   * With a fatal one the register dies in place of the answer.
   */
  requests: ('answered' | 'lost' | 'unanswered' | 'fatal')[]
  /** How many more statements the register writes to its file before it dies. */
  statementsLeft?: number
}

let isOnline = true
let mishaps: Mishaps = { requests: [] }
let requestsUnderWay = 0
let lastActivity = 0

export function prepareMishaps(ahead: Mishaps): void {
  mishaps = ahead
}

export function connect(isConnected: boolean): void {
  isOnline = isConnected
  reportNetworkState({ isConnected, isInternetReachable: isConnected })
}

const die = () => process.kill(process.pid, 'SIGKILL')

const send = globalThis.fetch
globalThis.fetch = async (...request) => {
  requestsUnderWay++
  try {
    const fate = String(request[0]).includes('/rest/') ? mishaps.requests.shift() : 'answered'
    if (!isOnline || fate === 'lost') throw new TypeError('Network request failed')
    const answer = await send(...request)
    if (fate === 'fatal') die()
    if (fate === 'unanswered') throw new TypeError('Network request failed')
    return answer
  } finally {
    requestsUnderWay--
    lastActivity = performance.now()
  }
}

function countStatement() {
  lastActivity = performance.now()
  if (mishaps.statementsLeft === undefined) return
  if (mishaps.statementsLeft-- === 0) die()
}

const { prepare, exec } = Database.prototype
Database.prototype.exec = function (sql) {
  countStatement()
  return exec.call(this, sql)
}
Database.prototype.prepare = function (this: Database.Database, sql: string) {
  const statement = prepare.call(this, sql)
  const run = statement.run.bind(statement)
  return Object.assign(statement, {
    run(values: unknown[]) {
      countStatement()
      return run(values)
    },
  })
} as typeof prepare

/** When nothing has been sent or written for a moment: what an action has begun in the background is done. */
export async function whenIdle(): Promise<void> {
  while (requestsUnderWay > 0 || performance.now() - lastActivity < 12)
    await new Promise((resolve) => setTimeout(resolve, 4))
}
