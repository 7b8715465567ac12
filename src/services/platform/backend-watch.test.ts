/*
 * Drives the watch with fake timers and with looks that the test settles by hand, in whatever
 * order it likes. `looks` holds the pending looks by the order in which they began, and `told` the
 * reachability at each reported change. So a test can let an early look fail after a later one has
 * succeeded.
 */
import { createBackendWatch } from './backend-watch'

type Look = { isReachable: boolean; refusal?: string }

/** Its looks wait until the test answers them. */
function watchLine() {
  const looks: ((look: Look | null) => void)[] = []
  const told: (boolean | null)[] = []
  const watch = createBackendWatch(
    ({ isInternetReachable }) => told.push(isInternetReachable),
    () =>
      new Promise((resolve, reject) => {
        looks.push((look) => (look ? resolve(look) : reject(new Error('No answer'))))
      }),
  )
  const answer = async (index: number, look: Look | null) => {
    looks[index]!(look)
    // Moves no time, but lets the promise callbacks run, so the watch has dealt with the look
    // before the test goes on.
    await jest.advanceTimersByTimeAsync(0)
  }
  return { watch, looks, told, answer }
}

beforeEach(() => jest.useFakeTimers())
afterEach(() => jest.useRealTimers())

const inReach = { isReachable: true }

test('the first look that is answered counts, while those before it hang in the dead line', async () => {
  const { watch, looks, told, answer } = watchLine()
  watch.setConnected(true)
  await answer(0, null)
  expect(told).toEqual([null, false])
  await jest.advanceTimersByTimeAsync(5000)
  // One that has given up does not put off the next.
  await answer(1, null)
  await jest.advanceTimersByTimeAsync(1500)
  // Looks began at 0, 2, 4 and 6 seconds. Had the failure at 5 planned anew, the fourth would come
  // only at 7.
  expect(looks.length).toBe(4)
  await answer(3, inReach)
  await answer(2, null)
  expect(told).toEqual([null, false, true])
})

test('whoever gets answers has the backend in reach, and needs no look', async () => {
  const { watch, looks, told, answer } = watchLine()
  watch.setConnected(true)
  // The answer must be later than the start of the look. At the same millisecond the failed look
  // would still count.
  await jest.advanceTimersByTimeAsync(1)
  watch.noteAnswer()
  await answer(0, null)
  for (let minutes = 5; minutes > 0; minutes--) {
    await jest.advanceTimersByTimeAsync(50_000)
    watch.noteAnswer()
    // The request began three seconds ago, but an answer has come since, so the doubt is dropped.
    watch.doubt(performance.now() - 3000)
  }
  expect([told, looks.length]).toEqual([[null, true], 1])
  await jest.advanceTimersByTimeAsync(60_000)
  expect(looks.length).toBe(2)
})

test('a doubt is looked into once, and a closed backend says why', async () => {
  const { watch, looks, answer } = watchLine()
  watch.setConnected(true)
  await answer(0, inReach)
  const asked = performance.now()
  await jest.advanceTimersByTimeAsync(3000)
  watch.doubt(asked)
  watch.doubt(asked)
  // The second doubt finds a look under way and starts none.
  expect(looks.length).toBe(2)
  await answer(1, { isReachable: false, refusal: 'Its bill is overdue' })
  expect(watch.read()).toEqual({
    isConnected: true,
    isInternetReachable: false,
    refusal: 'Its bill is overdue',
  })
  watch.setConnected(false)
  // The refusal goes with the connection, and the planned look is cancelled.
  expect(watch.read()).toEqual({ isConnected: false, isInternetReachable: false })
  await jest.advanceTimersByTimeAsync(60_000)
  expect(looks.length).toBe(2)
})
