import { kvStorage } from './kv-storage'

const KEY = 'backend-clock'
const MINUTE_MS = 60_000
const DAY_MS = 86_400_000

/** The times are by this device's clock. */
interface Heard {
  /** By how many milliseconds the backend's clock was ahead. */
  ahead: number
  /** To the minute. */
  answeredAt: number
  /** When the clock was first found to have lost its time since. */
  resetAt?: number
}

/** Clocks are set to the minute. */
const SET_WITHIN_MS = 90_000

/** How far this device's clock was from its steady one, which nobody sets, at the last look. */
let apart: number | null = null

/** By how much the clock has been set since the last look, or how long the device has slept. */
function readJump(): number {
  const now = Date.now() - performance.now()
  const jump = now - (apart ?? now)
  apart = now
  return jump
}

const readHeard = (): Heard => kvStorage.getRecord<Heard>(KEY) ?? { ahead: 0, answeredAt: 0 }

/**
 * In milliseconds. The clock of a cheap tablet may be hours off, also when it starts without a network. One that has
 * jumped by just that, or gone back since the last answer, was set by somebody who looked at it, unless it shows a time
 * before that answer: it has lost its time with the power, or was turned back to sell into a day that is counted. Then
 * the time goes on from the answer, until the clock is set right.
 */
export function readBackendClockAhead(): number {
  const heard = readHeard()
  const { ahead, answeredAt } = heard
  const now = Date.now()
  if (Math.abs(ahead) > SET_WITHIN_MS && Math.abs(readJump() - ahead) < SET_WITHIN_MS) {
    kvStorage.setJSON(KEY, { ahead: 0, answeredAt: now })
    return 0
  }
  const writtenAt = answeredAt + ahead
  if (now < answeredAt && writtenAt - now > SET_WITHIN_MS) {
    const resetAt = Math.min(now, heard.resetAt ?? now)
    if (resetAt !== heard.resetAt) kvStorage.setJSON(KEY, { ...heard, resetAt })
    return writtenAt - resetAt
  }
  if (heard.resetAt) kvStorage.setJSON(KEY, { ahead, answeredAt })
  const isSetRight = now < answeredAt || (ahead > DAY_MS && now >= writtenAt)
  return isSetRight ? 0 : ahead
}

/**
 * The time for whatever others read later, such as a sale or a clock-in, and for what "today" is. By a wrong clock of
 * its device, a sale would be in the books of another day.
 */
export const backendNow = (): Date => new Date(Date.now() + readBackendClockAhead())

/** The backend wrote its answer, to the second, between the two moments. What is known stays while it may be true. */
export function heedBackendTime(written: string | null, askedAt: number, answeredAt: number): void {
  const second = Date.parse(written ?? '')
  if (Number.isNaN(second)) return
  readJump()
  const known = readHeard()
  const ahead = Math.min(Math.max(known.ahead, second - answeredAt), second + 1000 - askedAt)
  if (ahead !== known.ahead || Math.abs(answeredAt - known.answeredAt) > MINUTE_MS)
    kvStorage.setJSON(KEY, { ahead, answeredAt })
}
