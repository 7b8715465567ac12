import { kvStorage } from './kv-storage'

const KEY = 'backend-clock-ahead'

/** In milliseconds. The clock of a cheap tablet may be hours off, also when it starts without a network. */
export const readBackendClockAhead = (): number => Number(kvStorage.getString(KEY)) || 0

/** When it is now, for what is compared with what happened at other registers. In epoch ms. */
export const backendNow = (): number => Date.now() + readBackendClockAhead()

/** The backend wrote its answer, to the second, between the two moments. What is known stays while it may be true. */
export function heedBackendTime(written: string | null, askedAt: number, answeredAt: number): void {
  const second = Date.parse(written ?? '')
  if (Number.isNaN(second)) return
  const known = readBackendClockAhead()
  const ahead = Math.min(Math.max(known, second - answeredAt), second + 1000 - askedAt)
  if (ahead !== known) kvStorage.setString(KEY, String(ahead))
}
