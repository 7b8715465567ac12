import { kvStorage } from './kv-storage'

const KEY = 'backend-clock-ahead'

let lastAnswerAt = -Infinity

const readKnown = (): number => Number(kvStorage.getString(KEY)) || 0

/**
 * In milliseconds. The clock of a cheap tablet may be hours off, also when it starts without a network. One that has
 * gone back since the last answer was set by somebody who looked at it.
 */
export const readBackendClockAhead = (): number => (Date.now() < lastAnswerAt ? 0 : readKnown())

/**
 * The time for whatever others read later, such as a sale or a clock-in, and for what "today" is. By a wrong clock of
 * its device, a sale would be in the books of another day.
 */
export const backendNow = (): Date => new Date(Date.now() + readBackendClockAhead())

/** The backend wrote its answer, to the second, between the two moments. What is known stays while it may be true. */
export function heedBackendTime(written: string | null, askedAt: number, answeredAt: number): void {
  const second = Date.parse(written ?? '')
  if (Number.isNaN(second)) return
  const known = readKnown()
  lastAnswerAt = answeredAt
  const ahead = Math.min(Math.max(known, second - answeredAt), second + 1000 - askedAt)
  if (ahead !== known) kvStorage.setString(KEY, String(ahead))
}
