import { act, render, screen } from '@testing-library/react-native'
import { Toaster } from 'sonner-native'
import { parseSupabaseUrl, showToast } from './app-functions'

beforeEach(() => jest.useFakeTimers())
afterEach(() => jest.useRealTimers())

test('an error stays longer than a notice, and a toast ends early by its handle', () => {
  render(<Toaster />)
  act(() => void showToast('Saved'))
  act(() => void showToast('No connection', true, '#FF3B30'))
  act(() => jest.advanceTimersByTime(4000))
  expect(screen.queryByText('Saved')).toBeNull()
  expect(screen.getByText('No connection')).toBeVisible()

  let signingIn: ReturnType<typeof showToast> | undefined
  act(() => void (signingIn = showToast('Signing in...')))
  expect(screen.getByText('Signing in...')).toBeVisible()
  act(() => signingIn?.hide())
  act(() => jest.advanceTimersByTime(1000))
  expect(screen.queryByText('Signing in...')).toBeNull()
})

test('a notice takes the place of one that could be read, never of an error', () => {
  render(<Toaster />)
  act(() => void showToast('Tax saved'))
  act(() => void showToast('Could not print', true))
  act(() => jest.advanceTimersByTime(1000))
  act(() => void showToast('Item saved'))
  act(() => void showToast('Stock counted'))
  act(() => jest.advanceTimersByTime(1000))
  expect(screen.queryAllByText('Tax saved').length).toBe(0)
  expect(screen.getByText('Could not print')).toBeVisible()
  expect(screen.getByText('Item saved')).toBeVisible()
  expect(screen.getByText('Stock counted')).toBeVisible()
})

test('what a link carries behind "#" reads as its parameters', () => {
  const { searchParams } = parseSupabaseUrl('zolva://callback/verify#access_token=a&type=signup')
  expect(Object.fromEntries(searchParams)).toEqual({ access_token: 'a', type: 'signup' })
})
