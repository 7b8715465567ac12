/*
 * Measures on fake timers how long wrong PINs hold up the answers. The tries are kept in a data
 * directory of each test's own, and restart() loads the module anew, so only what was stored
 * carries over. Because the clock moves only when the tests move it, the waits can be compared to
 * the second.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'

type Pads = typeof import('./pin-tries')

/** A register that was switched off and on. */
function restart(): Pads {
  jest.resetModules()
  return require('./pin-tries')
}

let pads: Pads

beforeEach(() => {
  process.env.REGISTER_DATA_DIR = mkdtempSync(path.join(tmpdir(), 'pads-'))
  jest.useFakeTimers()
  pads = restart()
})
afterAll(() => {
  jest.useRealTimers()
  delete process.env.REGISTER_DATA_DIR
})

/** Returns the seconds that these tries take. Null is a PIN that could not be judged. */
async function secondsFor(...tries: (boolean | null)[]): Promise<number> {
  const start = Date.now()
  const judge = async (isRight: boolean | null) => {
    if (isRight === null) throw new Error('No connection')
    return isRight
  }
  for (const isRight of tries) {
    // The catch turns a PIN that could not be judged back into null, so that one comparison fits
    // all three outcomes.
    const answer = pads.tryPin(() => judge(isRight)).catch(() => null)
    await jest.runAllTimersAsync()
    expect(await answer).toBe(isRight)
  }
  return (Date.now() - start) / 1000
}

const guesses = (count: number) => Array<boolean>(count).fill(false)

test('guessing gets slower and slower, whatever comes in between', async () => {
  expect(await secondsFor(...guesses(5))).toBe(0)
  expect(await secondsFor(true, null)).toBe(0)
  // This is the sixth wrong PIN and five are free, so it costs 6 - 5 = 1 second. The right PIN and
  // the null before it were taken back.
  expect(await secondsFor(false)).toBe(1)
  expect(await secondsFor(true, false)).toBe(2)
  pads = restart()
  expect(await secondsFor(false)).toBe(3)
  // Eight tries are listed by now. The next 27 wait 4 to 30 seconds, 459 together, and the other
  // 23 wait 30 each: 1149 seconds.
  expect(await secondsFor(...guesses(50))).toBeGreaterThan(1000)
  jest.advanceTimersByTime(3_600_000)
  expect(await secondsFor(...guesses(5))).toBe(0)
})

test('neither several guesses at once nor a restart during the wait is quicker', async () => {
  await secondsFor(...guesses(14))
  const judge = jest.fn(async () => false)
  void pads.tryPin(judge)
  await jest.advanceTimersByTimeAsync(0)
  pads = restart()
  for (let guess = 0; guess < 5; guess++) void pads.tryPin(judge)
  // Fifteen tries are listed, so the wait is 10 seconds from the last one.
  await jest.advanceTimersByTimeAsync(9_900)
  expect(judge).toHaveBeenCalledTimes(1)
  // One of the five gets its turn and is counted, which makes the others wait again.
  await jest.advanceTimersByTimeAsync(200)
  expect(judge).toHaveBeenCalledTimes(2)
})

test('a clock that was set back makes nobody wait', async () => {
  await secondsFor(...guesses(20))
  jest.setSystemTime(0)
  expect(await secondsFor(true, ...guesses(5))).toBe(0)
})
