import { MutationObserver, onlineManager, QueryObserver } from '@tanstack/react-query'

import { reportNetworkState } from './device/network-state.node'
import { getIsOnline, queryClient, setQueryCacheFocused } from './query-client'

beforeEach(() => jest.useFakeTimers())
afterEach(() => {
  queryClient.clear()
  setQueryCacheFocused(true)
  jest.useRealTimers()
})

const failure = (fields: object) => Object.assign(new Error('refused'), fields)

/** Work that always fails, and the seconds at which it was tried. */
function failingWork(error: Error) {
  const start = Date.now()
  const triedAt: number[] = []
  const work = async () => {
    triedAt.push((Date.now() - start) / 1000)
    throw error
  }
  return { work, triedAt }
}

const mutate = (mutationFn: () => Promise<unknown>, options = {}) =>
  new MutationObserver(queryClient, { mutationFn, ...options }).mutate()

test.each([
  { why: 'not found', error: failure({ status: 404 }), reads: [0], writes: [0] },
  { why: 'a table call refused as not unique', error: failure({ code: '23505' }), reads: [0], writes: [0] },
  { why: 'a broken server', error: failure({ status: 500 }), reads: [0, 1, 3, 7], writes: [0, 1, 3] },
  { why: 'no answer at all', error: failure({ code: '' }), reads: [0, 1, 3, 7], writes: [0, 1, 3] },
])('attempts after $why', async ({ error, reads, writes }) => {
  const read = failingWork(error)
  const write = failingWork(error)
  const ended = Promise.allSettled([
    queryClient.fetchQuery({
      queryKey: ['x'],
      queryFn: read.work,
      retry: queryClient.getDefaultOptions().queries?.retry,
    }),
    mutate(write.work),
  ])
  await jest.runAllTimersAsync()
  expect(await ended).toEqual([
    { status: 'rejected', reason: error },
    { status: 'rejected', reason: error },
  ])
  expect(read.triedAt).toEqual(reads)
  expect(write.triedAt).toEqual(writes)
})

test('a mutation keeps the retries that its accessor asks for', async () => {
  const { work, triedAt } = failingWork(failure({ status: 500 }))
  const ended = expect(mutate(work, { retry: false })).rejects.toThrow('refused')
  await jest.runAllTimersAsync()
  await ended
  expect(triedAt).toEqual([0])
})

describe('a failing mutation ends and never goes out later', () => {
  test.each([
    {
      why: 'offline',
      leave: () => onlineManager.setOnline(false),
      come: () => onlineManager.setOnline(true),
    },
    {
      why: 'in the background',
      leave: () => setQueryCacheFocused(false),
      come: () => setQueryCacheFocused(true),
    },
  ])('$why', async ({ leave, come }) => {
    const { work, triedAt } = failingWork(failure({}))
    const ended = expect(mutate(work)).rejects.toThrow('refused')
    await jest.advanceTimersByTimeAsync(500)
    leave()
    await jest.advanceTimersByTimeAsync(10_000)
    await ended
    come()
    await jest.runAllTimersAsync()
    expect(triedAt).toHaveLength(3)
  })

  test('after the device slept through the wait', async () => {
    const { work, triedAt } = failingWork(failure({}))
    const ended = expect(mutate(work)).rejects.toThrow('refused')
    await jest.advanceTimersByTimeAsync(500)
    jest.setSystemTime(Date.now() + 3_600_000)
    await jest.runAllTimersAsync()
    await ended
    expect(triedAt).toHaveLength(1)
  })
})

describe('a list that changes while it is read', () => {
  const queryKey = ['list']
  /** A list on a screen, whose reads answer when the test says so. */
  async function showList() {
    const answers: ((answer: string) => void)[] = []
    const queryFn = () => new Promise<string>((resolve) => answers.push(resolve))
    const observer = new QueryObserver(queryClient, { queryKey, queryFn })
    const stop = observer.subscribe(() => undefined)
    const answer = async (index: number, text: string) => {
      answers[index]!(text)
      await jest.advanceTimersByTimeAsync(0)
      return observer.getCurrentResult().data
    }
    await jest.advanceTimersByTimeAsync(0)
    return { answers, answer, stop }
  }
  const change = () => queryClient.invalidateQueries({ queryKey })

  test('is read once more after it, however many changes there were', async () => {
    const { answers, answer, stop } = await showList()
    const changes = Promise.all([change(), change(), change()])
    expect(answers).toHaveLength(1)
    expect(await answer(0, 'before')).toBe('before')
    expect(answers).toHaveLength(2)
    expect(await answer(1, 'after')).toBe('after')
    await changes
    expect(answers).toHaveLength(2)
    stop()
  })

  test('is left to a write that cancels the read, and does not show the older answer to it', async () => {
    const { answers, answer, stop } = await showList()
    await answer(0, 'before')
    void change()
    void change()
    await queryClient.cancelQueries({ queryKey })
    expect(await answer(1, 'too late')).toBe('before')
    expect(answers).toHaveLength(2)
    void change()
    void queryClient.invalidateQueries({ queryKey }, { cancelRefetch: true })
    expect(answers).toHaveLength(4)
    expect(await answer(2, 'older than the write')).toBe('before')
    expect(await answer(3, 'written')).toBe('written')
    stop()
  })
})

test('the online flag takes the strict test', () => {
  const flags = [null, true, false].map((isInternetReachable) => {
    reportNetworkState({ isConnected: true, isInternetReachable })
    return getIsOnline()
  })
  expect(flags).toEqual([false, true, false])
})
