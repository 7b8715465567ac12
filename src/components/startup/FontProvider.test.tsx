/*
 * Checks that `FontProvider` lets its children go ahead both when one font fails and when loading
 * never ends. `Letters` turns the context's flag into visible text, and fake timers make the time
 * limit exact.
 */
import { act, render, screen } from '@testing-library/react-native'
import { loadAsync } from 'expo-font'
import { Text } from 'react-native'

import { useFonts } from '@/hooks/theme/useFonts'

import { FontProvider } from './FontProvider'

jest.mock('expo-font', () => ({ ...jest.requireActual('expo-font'), loadAsync: jest.fn() }))

const Letters = () => <Text>{useFonts().fontsLoaded ? 'Register' : 'Waiting'}</Text>
const start = () =>
  render(
    <FontProvider>
      <Letters />
    </FontProvider>,
  )

beforeEach(() => {
  jest.useFakeTimers()
  for (const level of ['log', 'warn', 'error'] as const) jest.spyOn(console, level).mockImplementation()
})
afterEach(() => {
  jest.useRealTimers()
  jest.restoreAllMocks()
})

test('a missing face is named and keeps nobody waiting', async () => {
  jest.mocked(loadAsync).mockImplementation(async (name) => {
    if (name === 'Lato-Thin') throw new Error('404')
  })
  start()
  // Lets the settled promises run their callbacks, so that the state change happens inside `act`.
  await act(async () => undefined)
  expect(screen.getByText('Register')).toBeVisible()
  expect(jest.mocked(console.error).mock.calls.map(([text]) => text)).toEqual([
    'Failed to load font Lato-Thin:',
  ])
})

test('fonts that never arrive are given up after 10 seconds', () => {
  jest.mocked(loadAsync).mockReturnValue(new Promise(() => undefined))
  start()
  // Tests both sides of the limit: at 9999 ms the text still waits, and one more millisecond
  // reaches 10,000 and releases it.
  act(() => jest.advanceTimersByTime(9999))
  expect(screen.getByText('Waiting')).toBeVisible()
  act(() => jest.advanceTimersByTime(1))
  expect(screen.getByText('Register')).toBeVisible()
})
