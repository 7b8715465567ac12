import { act, fireEvent, render, screen } from '@testing-library/react-native'
import { StyleSheet, Text } from 'react-native'

import { OverlayProvider } from './layers'
import { ignoreSecondTap } from './SecondTapShield'

beforeEach(() => jest.useFakeTimers())
afterEach(() => jest.useRealTimers())

/** The button takes its screen away: what is shielded then, as left, top, right and bottom. */
function tap(pageX: number, pageY: number) {
  fireEvent(screen.getByText('Add'), 'startShouldSetResponderCapture', { nativeEvent: { pageX, pageY } })
  act(() => ignoreSecondTap())
  const { left, top, width, height } = StyleSheet.flatten(screen.getByTestId('second-tap-shield').props.style)
  return [left, top, left + width, top + height]
}

test('only the spot of the last tap is shielded, for the time of a double tap', () => {
  render(
    <OverlayProvider>
      <Text>Add</Text>
    </OverlayProvider>,
  )
  expect(tap(300, 600)).toEqual([278, 578, 322, 622])
  act(() => jest.advanceTimersByTime(300))
  expect(tap(100, 60)).toEqual([78, 38, 122, 82])
  act(() => jest.advanceTimersByTime(399))
  expect(screen.getByTestId('second-tap-shield')).toBeVisible()
  act(() => jest.advanceTimersByTime(1))
  expect(screen.queryByTestId('second-tap-shield')).toBeNull()
})
