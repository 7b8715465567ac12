import WebSocket from 'ws'

import { createDice } from '../test/dice'

// A line that takes its time each way, and may be down: what is under way then arrives when it is back. Import this file
// before anything of the app sends a request.

export interface Line {
  /** What one way takes, in milliseconds. */
  from: number
  to: number
}

/** Android's HTTP client sends so many requests to one host at once, and the others wait. The app reads this number. */
const AT_ONCE = 5
process.env.REQUESTS_AT_ONCE = String(AT_ONCE)

let line: Line = { from: 0, to: 0 }
let roll = createDice(1)
let isDown = false
const waitingForLine: (() => void)[] = []

export const traffic = { requests: 0, bytes: 0, cutOff: [] as string[] }

export function layLine(laid: Line, seed: number): void {
  line = laid
  roll = createDice(seed)
}

export function cutLine(isNowDown: boolean): void {
  isDown = isNowDown
  if (!isDown) for (const goOn of waitingForLine.splice(0)) goOn()
}

async function travel(): Promise<void> {
  const ms = line.from + roll(1 + line.to - line.from)
  while (isDown) await new Promise<void>((resolve) => waitingForLine.push(resolve))
  if (ms > 0) await new Promise((resolve) => setTimeout(resolve, ms))
  if (isDown) await travel()
}

// Requests

let underWay = 0
const waitingForTurn: (() => void)[] = []

async function takeTurn() {
  if (underWay >= AT_ONCE) await new Promise<void>((resolve) => waitingForTurn.push(resolve))
  else underWay++
}

function leaveTurn() {
  const next = waitingForTurn.shift()
  if (next) next()
  else underWay--
}

const send = globalThis.fetch

async function carry(address: string, { signal, ...init }: RequestInit) {
  // On Android, the app looks for the backend with a client of its own.
  const isLook = address.endsWith('/auth/v1/settings')
  if (!isLook) await takeTurn()
  try {
    if (signal?.aborted) throw signal.reason
    await Promise.race([travel(), whenAborted(signal)])
    const answer = await send(address, init)
    const body = await answer.arrayBuffer()
    traffic.requests++
    traffic.bytes += Buffer.byteLength(`${address}${init.body ?? ''}`) + body.byteLength
    await Promise.race([travel(), whenAborted(signal)])
    const { status, headers } = answer
    return new Response([101, 204, 205, 304].includes(status) ? null : body, { status, headers })
  } finally {
    if (!isLook) leaveTurn()
  }
}

const whenAborted = (signal?: AbortSignal | null) =>
  new Promise<never>((_, fail) => signal?.addEventListener('abort', () => fail(signal.reason)))

globalThis.fetch = async (input, init = {}) => {
  const address = String(input)
  const { signal } = init
  const note = () => void (isDown || traffic.cutOff.push(new URL(address).pathname))
  signal?.addEventListener('abort', note)
  try {
    return await Promise.race([carry(address, init), whenAborted(signal)])
  } finally {
    signal?.removeEventListener('abort', note)
  }
}

// The change feeds: their messages keep their order, and those that are sent together travel together.

const { send: sendMessage, emit } = WebSocket.prototype
const inOrder = () => {
  let last: Promise<unknown> = Promise.resolve()
  let way: Promise<void> | undefined
  return (deliver: () => void) => {
    if (!way) setTimeout(() => (way = undefined), 20)
    const own = (way ??= travel())
    last = last.then(() => own).then(deliver)
  }
}
const ways = new WeakMap<WebSocket, Record<'up' | 'down', ReturnType<typeof inOrder>>>()
function waysOf(socket: WebSocket) {
  const found = ways.get(socket) ?? { up: inOrder(), down: inOrder() }
  ways.set(socket, found)
  return found
}

WebSocket.prototype.send = function (this: WebSocket, ...message: never[]) {
  waysOf(this).up(() => {
    if (this.readyState === WebSocket.OPEN)
      (sendMessage as (...message: never[]) => void).apply(this, message)
  })
} as typeof sendMessage

WebSocket.prototype.emit = function (this: WebSocket, event: string, ...values: unknown[]) {
  if (event !== 'message') return emit.call(this, event, ...values)
  traffic.bytes += Buffer.byteLength(String(values[0]))
  waysOf(this).down(() => void emit.call(this, event, ...values))
  return true
}
