import { kvStorage } from '@/services/platform/kv-storage'
import { pause } from '@/utils/time'

// Every pad counts into one list, which a right PIN does not end: whoever guesses has one, too. It outlives a restart
// and a sign-out.

const KEY = 'refused-pins'
const SPAN_MS = 3_600_000
const FREE_TRIES = 5
const LONGEST_PAUSE_S = 30

/** When they were made. A clock that was set back leaves times behind that are still to come. */
function listTries(): number[] {
  const now = Date.now()
  return kvStorage.getList<number>(KEY).filter((time) => time > now - SPAN_MS && time <= now)
}

/** Gives the time by which the try can be taken back. */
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
 * Somebody who tries one PIN after the other waits longer for each answer. A try counts from its beginning, so that
 * several at once, or a register that is switched off meanwhile, gain nothing. A right PIN, and one that could not be
 * judged, are taken back.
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
