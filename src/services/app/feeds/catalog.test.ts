import '../../../../test/register-settings'

import { collectChanges } from './catalog'

/** A refresh that ends when the test says so. */
function aFeed({ isRunningElsewhere = (): boolean => false } = {}) {
  const ends: ((error?: Error) => void)[] = []
  const refresh = jest.fn(
    () => new Promise<void>((resolve, reject) => ends.push((error) => (error ? reject(error) : resolve()))),
  )
  const end = async (error?: Error) => {
    ends.shift()?.(error)
    await jest.advanceTimersByTimeAsync(0)
  }
  return { ...collectChanges(refresh, isRunningElsewhere), refresh, end }
}

beforeEach(() => void jest.useFakeTimers())
afterEach(() => void jest.useRealTimers())

test('a burst of changes starts one refresh, 250 ms after its first', async () => {
  const { onChange, refresh } = aFeed()
  for (let change = 0; change < 10; change++) {
    onChange()
    await jest.advanceTimersByTimeAsync(20)
  }
  await jest.advanceTimersByTimeAsync(49)
  expect(refresh).not.toHaveBeenCalled()
  await jest.advanceTimersByTimeAsync(1000)
  expect(refresh).toHaveBeenCalledTimes(1)
})

test('changes during a refresh start one more when it has ended, also when it failed', async () => {
  const warn = jest.spyOn(console, 'warn').mockImplementation()
  const { onChange, refresh, end } = aFeed()
  onChange()
  await jest.advanceTimersByTimeAsync(250)
  onChange()
  onChange()
  await jest.advanceTimersByTimeAsync(1000)
  expect(refresh).toHaveBeenCalledTimes(1)
  const error = new Error('No network')
  await end(error)
  expect(warn).toHaveBeenCalledWith('[CatalogRealtime] Catalog refresh failed:', error)
  await jest.advanceTimersByTimeAsync(250)
  expect(refresh).toHaveBeenCalledTimes(2)
  await end()
  await jest.advanceTimersByTimeAsync(1000)
  expect(refresh).toHaveBeenCalledTimes(2)
  warn.mockRestore()
})

test('a refresh that began before the change is followed by another', async () => {
  const answers = [true]
  const { onChange, refresh, end } = aFeed({ isRunningElsewhere: () => answers.pop() ?? false })
  onChange()
  await jest.advanceTimersByTimeAsync(250)
  await end()
  await jest.advanceTimersByTimeAsync(250)
  await end()
  await jest.advanceTimersByTimeAsync(1000)
  expect(refresh).toHaveBeenCalledTimes(2)
})

test.each([
  { why: 'while changes are collected', after: 100, refreshes: 0 },
  { why: 'during a refresh', after: 300, refreshes: 1 },
])('once ended $why, a feed starts nothing more', async ({ after, refreshes }) => {
  const { onChange, stop, refresh, end } = aFeed()
  onChange()
  await jest.advanceTimersByTimeAsync(after)
  onChange()
  stop()
  await end()
  onChange()
  await jest.advanceTimersByTimeAsync(1000)
  expect(refresh).toHaveBeenCalledTimes(refreshes)
})
