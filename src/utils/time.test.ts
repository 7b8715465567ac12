import { onEachNewDay, pause, withTimeLimit } from './time'

beforeEach(() => jest.useFakeTimers())
afterEach(() => jest.useRealTimers())

const answer = () => 'answer'
const late = () => 'late'
const fail = (text: string) => (): string => {
  throw new Error(text)
}

test.each([
  { why: 'an answer in time', takes: 99, ends: answer, onLate: late, outcome: 'answer' },
  { why: 'a failure in time', takes: 50, ends: fail('refused'), onLate: late, outcome: 'threw refused' },
  { why: 'a late answer is dropped', takes: 101, ends: answer, onLate: late, outcome: 'late' },
  { why: 'a late failure is dropped', takes: 101, ends: fail('refused'), onLate: late, outcome: 'late' },
  { why: 'lateness as a failure', takes: 101, ends: answer, onLate: fail('slow'), outcome: 'threw slow' },
])('a limit of 100 ms: $why', async ({ takes, ends, onLate, outcome }) => {
  const limited = withTimeLimit(pause(takes).then(ends), 100, onLate).catch(
    (error) => `threw ${error.message}`,
  )
  await jest.advanceTimersByTimeAsync(takes)
  expect(await limited).toBe(outcome)
  expect(jest.getTimerCount()).toBe(0)
})

test('a new day is noticed on a device that slept through midnight, whose timers stood still meanwhile', async () => {
  jest.setSystemTime(new Date(2026, 5, 1, 21))
  const begin = jest.fn()
  const stop = onEachNewDay(begin)
  await jest.advanceTimersByTimeAsync(60_000)
  expect(begin).not.toHaveBeenCalled()
  jest.setSystemTime(new Date(2026, 5, 2, 7))
  await jest.advanceTimersByTimeAsync(120_000)
  expect(begin).toHaveBeenCalledTimes(1)
  stop()
  expect(jest.getTimerCount()).toBe(0)
})
