/*
 * Checks the idle timer, the activity handlers and the keep-awake hook on a fake clock. The time
 * of the last interaction lives in a module that these tests share, so the idle tests first call
 * notifyPosActivity to start from the present moment. The keep-awake service is mocked, so holding
 * and releasing the screen show up as counted calls.
 */
import { act, fireEvent, render, renderHook, screen } from '@testing-library/react-native'
import { Text, View } from 'react-native'

import { keepScreenAwake, letScreenSleep } from '@/services/platform/device/keep-awake'
import { getLastPosInteractionAt, notifyPosActivity } from '@/services/platform/pos-activity'
import { usePosDeviceSettingsStore } from '@/store/usePosDeviceSettingsStore'

import { useActivityDetection } from './useActivityDetection'
import { useIdleTimer } from './useIdleTimer'
import { useKeepPosAwake } from './useKeepPosAwake'

// Both mocks return promises because useKeepPosAwake chains catch on their results; a bare
// jest.fn() would return undefined and throw there.
jest.mock('@/services/platform/device/keep-awake', () => ({
  keepScreenAwake: jest.fn(async () => undefined),
  letScreenSleep: jest.fn(async () => undefined),
}))

// The fake timers replace Date too, so Date.now() stands still between steps and exact comparisons
// hold.
beforeEach(() => jest.useFakeTimers())
afterEach(() => jest.useRealTimers())

test('an idle register is told once, and each touch counts anew', () => {
  const onIdle = jest.fn()
  const wait = (ms: number) => act(() => jest.advanceTimersByTime(ms))
  notifyPosActivity()
  const { rerender } = renderHook(
    ({ enabled }: { enabled: boolean }) => useIdleTimer({ timeout: 40_000, enabled, onIdle }),
    { initialProps: { enabled: true } },
  )
  // The touch at 39,999 ms moves the deadline to 79,999, and the second wait ends at 79,998, one
  // short of it. The next millisecond fires the timer. Nothing sets it again without a touch, so
  // 90,000 ms more add no second call.
  wait(39_999)
  notifyPosActivity()
  wait(39_999)
  expect(onIdle).not.toHaveBeenCalled()
  wait(1)
  wait(90_000)
  expect(onIdle).toHaveBeenCalledTimes(1)

  rerender({ enabled: false })
  notifyPosActivity()
  wait(90_000)
  expect(onIdle).toHaveBeenCalledTimes(1)
})

test('the time asleep counts as idle, although no timer ran', () => {
  const onIdle = jest.fn()
  notifyPosActivity()
  renderHook(() => useIdleTimer({ timeout: 40_000, enabled: true, onIdle }))
  const wakeAfter = (ms: number) => {
    // Setting the system time moves the clock without running timers, as sleep does. A gap of
    // 39,000 ms stays below the timeout and starts a new period; the gap of 41,000 ms passes it,
    // so the activity listener itself has to call onIdle.
    jest.setSystemTime(Date.now() + ms)
    notifyPosActivity()
  }
  wakeAfter(39_000)
  expect(onIdle).not.toHaveBeenCalled()
  wakeAfter(41_000)
  expect(onIdle).toHaveBeenCalledTimes(1)
})

test.each(['startShouldSetResponderCapture', 'keyDownCapture', 'changeCapture'])(
  'a %s is noted and goes on to the control below',
  (event) => {
    function Screen() {
      return (
        <View testID="screen" {...useActivityDetection().panHandlers}>
          <Text>Sell</Text>
        </View>
      )
    }
    render(<Screen />)
    // Five seconds on, a time left by an earlier interaction can no longer equal Date.now(), so
    // the match below must come from this event.
    jest.setSystemTime(Date.now() + 5000)
    const isClaimed = fireEvent(screen.getByTestId('screen'), event)
    expect(isClaimed).toBeFalsy()
    expect(getLastPosInteractionAt()).toBe(Date.now())
  },
)

test('the last interaction never lies in the future', () => {
  notifyPosActivity()
  // The clock goes back an hour, which leaves the noted interaction ahead of the present; the
  // answer is then expected to be the present.
  jest.setSystemTime(Date.now() - 3_600_000)
  expect(getLastPosInteractionAt()).toBe(Date.now())
})

test('the screen stays awake while somebody is signed in and the setting is on', () => {
  // Holds minus releases: 1 while the screen is held, 0 when it is not. This counts from zero
  // because no earlier test here mounts useKeepPosAwake.
  const isAwake = () =>
    jest.mocked(keepScreenAwake).mock.calls.length - jest.mocked(letScreenSleep).mock.calls.length
  const { rerender, unmount } = renderHook(
    ({ signedIn }: { signedIn: boolean }) => useKeepPosAwake(signedIn),
    { initialProps: { signedIn: false } },
  )
  const { setKeepPosAwake } = usePosDeviceSettingsStore.getState()
  const awake = [isAwake()]
  rerender({ signedIn: true })
  awake.push(isAwake())
  // With void the callback returns nothing to act, which therefore runs synchronously and has
  // flushed the effects before the next count.
  act(() => void setKeepPosAwake(false))
  awake.push(isAwake())
  act(() => void setKeepPosAwake(true))
  awake.push(isAwake())
  unmount()
  awake.push(isAwake())
  expect(awake).toEqual([0, 1, 0, 1, 0])
})
