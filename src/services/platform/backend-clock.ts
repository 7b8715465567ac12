import { kvStorage } from './kv-storage'

const KEY = 'backend-clock'
const MINUTE_MS = 60_000
const DAY_MS = 86_400_000

/** What the backend's last answer said about the clocks. Times are by this device's clock. */
interface LastAnswer {
  /** How many milliseconds the backend's clock was ahead. */
  ahead: number
  /** When that answer came, to the minute. */
  answeredAt: number
  /** Set while this device's clock shows a time before that answer: what it showed when this was first noticed. */
  resetAt?: number
}

/** Somebody who sets a clock is up to a minute off. */
const SET_WITHIN_MS = 90_000

/**
 * How far this device's clock was from its steady one (`performance.now()`), which nobody can set, when last asked.
 */
let clockOffset: number | null = null

/** By how much the clock has been set since this was last asked, or how long the device has slept. */
function takeClockJump(): number {
  const now = Date.now() - performance.now()
  const jump = now - (clockOffset ?? now)
  clockOffset = now
  return jump
}

const readLastAnswer = (): LastAnswer => kvStorage.getRecord<LastAnswer>(KEY) ?? { ahead: 0, answeredAt: 0 }

/**
 * How many milliseconds the backend's clock is ahead of this device's, as far as its last answer tells. A cheap
 * tablet may be hours off, also when it starts without a network. Once somebody sets its clock right, the difference
 * is 0. A clock that shows a time before the backend's last answer was reset by a power cut, or turned back to sell
 * on a day that is already counted. The time then goes on from that answer, until the clock is right again.
 */
export function readBackendClockAhead(): number {
  const last = readLastAnswer()
  const { ahead, answeredAt } = last
  const now = Date.now()
  if (Math.abs(ahead) > SET_WITHIN_MS && Math.abs(takeClockJump() - ahead) < SET_WITHIN_MS) {
    kvStorage.setJSON(KEY, { ahead: 0, answeredAt: now })
    return 0
  }
  const lastBackendTime = answeredAt + ahead
  if (now < answeredAt && lastBackendTime - now > SET_WITHIN_MS) {
    const resetAt = Math.min(now, last.resetAt ?? now)
    if (resetAt !== last.resetAt) kvStorage.setJSON(KEY, { ...last, resetAt })
    return lastBackendTime - resetAt
  }
  if (last.resetAt) kvStorage.setJSON(KEY, { ahead, answeredAt })
  // The clock was fast and shows less than at the last answer, or it was days behind and has caught up.
  const isSetRight = now < answeredAt || (ahead > DAY_MS && now >= lastBackendTime)
  return isSetRight ? 0 : ahead
}

/**
 * The time of a sale or a clock-in, and what tells which day "today" is. With the device's own clock, which may be
 * wrong, a sale could end up in the books of another day.
 */
export const backendNow = (): Date => new Date(Date.now() + readBackendClockAhead())

/**
 * `written` is the backend's time, in whole seconds, at some moment between the other two. The stored difference
 * changes only when it no longer fits in between.
 */
export function learnBackendTime(written: string | null, askedAt: number, answeredAt: number): void {
  const second = Date.parse(written ?? '')
  if (Number.isNaN(second)) return
  takeClockJump()
  const last = readLastAnswer()
  const ahead = Math.min(Math.max(last.ahead, second - answeredAt), second + 1000 - askedAt)
  if (ahead !== last.ahead || Math.abs(answeredAt - last.answeredAt) > MINUTE_MS)
    kvStorage.setJSON(KEY, { ahead, answeredAt })
}
