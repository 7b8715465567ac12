/*
 * Checks the layout hooks against a window whose size the tests set themselves. `resize` changes
 * the window, a hook is rendered, and its numbers are compared with sizes worked out by hand. The
 * modal tests also send keyboard events and move fake timers past the animation before they read
 * the height.
 */
import { act, renderHook } from '@testing-library/react-native'
import { DeviceEventEmitter, Dimensions } from 'react-native'
import { SafeAreaProvider } from 'react-native-safe-area-context'
import type { ReactNode } from 'react'
import { isTabletDevice } from '@/services/platform/device/device-info'
import { useAuthLayout } from './useAuthLayout'
import { useKeyboardShrinkingModalHeight } from './useKeyboardShrinkingModalHeight'
import { usePosLayout } from './usePosLayout'

jest.mock('@/services/platform/device/device-info', () => ({ isTabletDevice: jest.fn(() => false) }))

/**
 * Mounted hooks listen to the window's size, so the change runs inside `act` to let them render
 * again first.
 */
const resize = (width: number, height: number) =>
  act(() => Dimensions.set({ window: { width, height, scale: 2, fontScale: 1 } }))

// Either condition is enough: a tablet device, or a width of at least 768.
test.each([
  { why: 'a wide window on a phone', width: 800, tabletDevice: false, isTablet: true },
  { why: 'a narrow window on a tablet', width: 700, tabletDevice: true, isTablet: true },
  { why: 'just under the limit', width: 767, tabletDevice: false, isTablet: false },
])('tablet metrics: $why', ({ width, tabletDevice, isTablet }) => {
  jest.mocked(isTabletDevice).mockReturnValue(tabletDevice)
  resize(width, 800)
  const { result } = renderHook(() => [useAuthLayout(), usePosLayout()] as const)
  expect(result.current.map((layout) => layout.isTablet)).toEqual([isTablet, isTablet])
})

// The padding is half of what the 560 wide column leaves: (1280 - 560) / 2 = 360, then (1000 -
// 560) / 2 = 220.
test('a tablet form is a column in the middle, and follows the window', () => {
  resize(1280, 800)
  const { result } = renderHook(useAuthLayout)
  expect(result.current).toMatchObject({ contentPaddingHorizontal: 360, contentMaxWidth: 560 })
  resize(1000, 800)
  expect(result.current.contentPaddingHorizontal).toBe(220)
})

describe('a modal above the keyboard', () => {
  const wrapper = ({ children }: { children: ReactNode }) => (
    <SafeAreaProvider
      initialMetrics={{
        insets: { top: 24, bottom: 0, left: 0, right: 0 },
        frame: { x: 0, y: 0, width: 0, height: 0 },
      }}
    >
      {children}
    </SafeAreaProvider>
  )
  const open = (options: { maxHeight?: number } = {}) => {
    const hook = renderHook(
      ({ visible }: { visible: boolean }) => useKeyboardShrinkingModalHeight({ visible, ...options }),
      { wrapper, initialProps: { visible: true } },
    )
    // An `Animated.Value` serializes to its current number, which gives the height without a
    // private field.
    const height = () => JSON.parse(JSON.stringify(hook.result.current.animatedHeight)) as number
    return { ...hook, height }
  }
  const keyboard = (name: 'keyboardDidShow' | 'keyboardDidHide', endCoordinates: object = {}) =>
    act(() => {
      // A duration of 0 makes the hook fall back to its own 220 ms, which the 300 ms below
      // outlast.
      DeviceEventEmitter.emit(name, { duration: 0, endCoordinates })
      jest.advanceTimersByTime(300)
    })

  beforeEach(() => jest.useFakeTimers())
  afterEach(() => jest.useRealTimers())

  // The top takes 24 + 8 = 32 and the bottom 16, so 800 leaves 752. A window of 200 would leave
  // 152, and the minimum of 240 wins.
  test.each([
    { window: 800, maxHeight: undefined, baseHeight: 752 },
    { window: 800, maxHeight: 720, baseHeight: 720 },
    { window: 300, maxHeight: undefined, baseHeight: 252 },
    { window: 200, maxHeight: undefined, baseHeight: 240 },
  ])('a window of $window gives at most $baseHeight', ({ window, maxHeight, baseHeight }) => {
    resize(400, window)
    expect(open({ maxHeight }).result.current).toMatchObject({ dialogTop: 32, bottomPad: 16, baseHeight })
  })

  // With the keyboard's edge at 500 the card gets 500 - 32 - 12 = 456. An edge at 799 would allow
  // 755, more than the base height of 752.
  test.each([
    { why: 'by its upper edge', at: { screenY: 500, height: 300 }, height: 456 },
    { why: 'by its height', at: { height: 300 }, height: 456 },
    { why: 'never under the minimum', at: { screenY: 200, height: 600 }, height: 240 },
    { why: 'not for one below the card', at: { screenY: 799, height: 1 }, height: 752 },
  ])('shrinks for the keyboard $why', ({ at, height }) => {
    resize(400, 800)
    const modal = open()
    keyboard('keyboardDidShow', at)
    expect(modal.height()).toBe(height)
    keyboard('keyboardDidHide')
    expect(modal.height()).toBe(752)
  })

  test('opens at full height after it was closed under an open keyboard', () => {
    resize(400, 800)
    const modal = open()
    keyboard('keyboardDidShow', { screenY: 500 })
    modal.rerender({ visible: false })
    expect(modal.height()).toBe(752)
    // Would give 356 if a closed modal still listened.
    keyboard('keyboardDidShow', { screenY: 400 })
    expect(modal.height()).toBe(752)
  })
})
