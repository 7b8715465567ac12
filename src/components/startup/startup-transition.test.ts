import { createStartupTransition } from './startup-transition'

const FRAME_MS = 16

let transition: ReturnType<typeof createStartupTransition>
const phase = () => transition.state.getState().phase

beforeEach(() => {
  jest.useFakeTimers()
  globalThis.requestAnimationFrame = (draw) => setTimeout(draw, FRAME_MS) as unknown as number
  globalThis.cancelAnimationFrame = (frame) => clearTimeout(frame)
  transition = createStartupTransition()
  transition.followUser('asha')
})
afterEach(() => jest.useRealTimers())

test('a cover goes two frames after the sale screen has drawn itself', async () => {
  const handoff = transition.beginPosHandoff()
  jest.advanceTimersByTime(9000)
  expect(phase()).toBe('mounting-pos')
  transition.markPosReady()
  expect(phase()).toBe('ready')
  jest.advanceTimersByTime(2 * FRAME_MS)
  expect(phase()).toBe('idle')
  await handoff
})

test('a sale screen that never reports holds the cover for ten seconds', async () => {
  const warn = jest.spyOn(console, 'warn').mockImplementation()
  const handoff = transition.beginPosHandoff()
  jest.advanceTimersByTime(9_999)
  expect(phase()).toBe('mounting-pos')
  jest.advanceTimersByTime(1 + 2 * FRAME_MS)
  await handoff
  expect(warn).toHaveBeenCalledWith('[StartupTransition] POS readiness timed out; releasing startup cover')
})

test('with the clock-in prompt to come, the cover stays until it is released', () => {
  void transition.beginPosHandoff(true)
  transition.markPosReady()
  jest.advanceTimersByTime(5000)
  expect(transition.state.getState()).toMatchObject({ phase: 'ready', clockModalPending: true })
  transition.releasePosHandoff()
  jest.advanceTimersByTime(2 * FRAME_MS)
  expect(transition.state.getState()).toMatchObject({ phase: 'idle', clockModalPending: false })
})

test('a sale screen that stands already is not waited for, unless it was another user’s', () => {
  transition.markPosReady()
  void transition.beginPosHandoff()
  expect(phase()).toBe('ready')
  jest.advanceTimersByTime(2 * FRAME_MS)

  transition.followUser('juma')
  void transition.beginPosHandoff()
  expect(phase()).toBe('mounting-pos')
  transition.followUser(null)
  expect(phase()).toBe('idle')
})
