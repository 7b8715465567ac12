import { kvStorage } from '@/services/platform/kv-storage'
import { pause } from '@/utils/time'

// All PIN pads count their wrong PINs in one list, which outlives restarts and sign-outs. A right PIN does not clear
// it: a member who guesses has one, too.

const KEY = 'refused-pins'
const SPAN_MS = 3_600_000
const FREE_TRIES = 5
const LONGEST_PAUSE_S = 30

/** The times of the last hour's tries. Times in the future remain when the clock was set back: they do not count. */
function listTries(): number[] {
  const now = Date.now()
  return kvStorage.getList<number>(KEY).filter((time) => time > now - SPAN_MS && time <= now)
}

/** Returns the time by which the try can be taken back. */
export function countPinTry(): number {
  const now = Date.now()
  kvStorage.setJSON(KEY, [...listTries(), now])
  return now
}

function takeBack(time: number): void {
  const tries = listTries()
  const index = tries.lastIndexOf(time)
  kvStorage.setJSON(
    KEY,
    tries.filter((_, at) => at !== index),
  )
}

function findWait(): number {
  const tries = listTries()
  const seconds = Math.min(Math.max(tries.length - FREE_TRIES, 0), LONGEST_PAUSE_S)
  return seconds && tries.at(-1)! + seconds * 1000 - Date.now()
}

export async function waitForPinTurn(): Promise<void> {
  for (let wait = findWait(); wait > 0; wait = findWait()) await pause(wait)
}

/**
 * Each wrong PIN makes the next answer slower. A try counts from its beginning, so that several at once, or a restart
 * in between, gain nothing. It is taken back if the PIN was right or could not be checked.
 */
export async function tryPin<Answer>(judge: () => Promise<Answer>): Promise<Answer> {
  await waitForPinTurn()
  const time = countPinTry()
  let isRefused = false
  try {
    const answer = await judge()
    isRefused = !answer
    return answer
  } finally {
    if (isRefused) await waitForPinTurn()
    else takeBack(time)
  }
}
