/*
 * Checks how the difference between the device's clock and the backend's is learned, kept and
 * dropped. The tests feed made-up answers to `learnBackendTime` and read the result back, directly
 * or through `backendNow`. With fake timers, `setSystemTime` moves `Date.now()` alone, while
 * `advanceTimersByTime` moves `performance.now()` along with it. A read can itself change what is
 * stored, so the order of steps matters.
 */
import { backendNow, learnBackendTime, readBackendClockAhead } from './backend-clock'

const HOUR_MS = 3_600_000
const written = (time: number) => new Date(time).toUTCString()

test('hours are told from a slow line, and what no answer contradicts stays', () => {
  const noon = Date.UTC(2026, 0, 1, 12)
  // An answer 18 seconds under way allows anything from -9000 to 10,000 ms, so the stored 0 still
  // fits.
  learnBackendTime(written(noon), noon - 9000, noon + 9000)
  learnBackendTime(null, noon, noon)
  expect(readBackendClockAhead()).toBe(0)

  // This device's clock shows nine.
  const nine = noon - 3 * HOUR_MS
  learnBackendTime(written(noon), nine - 200, nine + 100)
  const ahead = readBackendClockAhead()
  expect(Math.abs(ahead - 3 * HOUR_MS)).toBeLessThan(1500)
  learnBackendTime(written(noon + 60_000), nine + 60_000 - 9000, nine + 60_000 + 9000)
  expect(readBackendClockAhead()).toBe(ahead)

  // Somebody sets it right.
  learnBackendTime(written(noon), noon - 200, noon + 100)
  // The bounds are now -100 and 1200 ms. The old three hours are cut down to 1200, hence the
  // tolerance.
  expect(Math.abs(readBackendClockAhead())).toBeLessThan(1500)
})

test('a fast clock that is set right without a network is believed', () => {
  const noon = Date.UTC(2026, 0, 1, 12)
  jest.useFakeTimers({ now: noon + 26 * HOUR_MS })
  learnBackendTime(written(noon), Date.now(), Date.now())
  expect(Math.abs(backendNow().getTime() - noon)).toBeLessThan(1500)
  jest.setSystemTime(noon + HOUR_MS)
  // The jump of -25 hours does not match the stored -26. What counts is that the clock shows less
  // than at the last answer, yet is not behind the backend's time of then.
  expect(backendNow().getTime()).toBe(noon + HOUR_MS)
  jest.useRealTimers()
})

test('a slow clock that is set right without a network is believed, one that has slept is not', () => {
  const noon = Date.UTC(2026, 0, 1, 12)
  const nine = noon - 3 * HOUR_MS
  jest.useFakeTimers({ now: nine })
  learnBackendTime(written(noon), nine, nine)
  const expectTime = (time: number) => expect(Math.abs(+backendNow() - time)).toBeLessThan(1500)

  // While the device sleeps, only its steady clock stands still.
  jest.setSystemTime(nine + 2 * HOUR_MS)
  // This read also uses up the two-hour jump. Otherwise it would add to the next one, and nearly
  // five hours would not match the stored three.
  expectTime(noon + 2 * HOUR_MS)
  jest.advanceTimersByTime(30_000)
  jest.setSystemTime(noon + 2 * HOUR_MS)
  expectTime(noon + 2 * HOUR_MS)
  jest.advanceTimersByTime(HOUR_MS)
  expectTime(noon + 3 * HOUR_MS)
  jest.useRealTimers()
})

test('a clock that is turned back to before the last answer takes no sale into yesterday', () => {
  const noon = Date.UTC(2026, 0, 1, 12)
  jest.useFakeTimers({ now: noon })
  learnBackendTime(written(noon), noon, noon)
  const expectHour = (shown: number, hour: number) => {
    jest.setSystemTime(noon + shown * HOUR_MS)
    expect(Math.abs(+backendNow() - noon - hour * HOUR_MS)).toBeLessThan(61_000)
  }
  expectHour(-14, 0)
  expectHour(-12, 2)
  expectHour(5, 5)
  // The read at 5 has cleared `resetAt`. With the old mark, 14 hours would be added here and give
  // 13.
  expectHour(-1, 0)
  jest.useRealTimers()
})

test('a clock that lost its time with the power goes on from the last answer, until it is set right', () => {
  const noon = Date.UTC(2026, 0, 1, 12)
  const reset = Date.UTC(2020, 0, 1)
  jest.useFakeTimers({ now: noon })
  learnBackendTime(written(noon), noon, noon)
  const expectHour = (hour: number) =>
    expect(Math.abs(+backendNow() - noon - hour * HOUR_MS)).toBeLessThan(61_000)

  jest.setSystemTime(reset)
  expectHour(0)
  jest.setSystemTime(reset + 3 * HOUR_MS)
  expectHour(3)
  jest.setSystemTime(noon + 5 * HOUR_MS)
  expectHour(5)

  // The backend answers before the network has set the clock.
  jest.setSystemTime(reset)
  learnBackendTime(written(noon + 6 * HOUR_MS), reset, reset)
  expectHour(6)
  jest.setSystemTime(noon + 7 * HOUR_MS)
  // The jump is an hour more than the stored difference. The clock is believed because it was over
  // a day behind and has passed the backend's last time.
  expectHour(7)
  jest.useRealTimers()
})
