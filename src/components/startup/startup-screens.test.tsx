import { fireEvent, render, screen } from '@testing-library/react-native'
import { Text } from 'react-native'

import { OPEN_ELSEWHERE } from '@/services/platform/device/open-elsewhere'
import type { Location } from '@/types/location'

import { ErrorBoundary } from './ErrorBoundary'
import { InitializationErrorScreen } from './InitializationErrorScreen'
import { SelectLocationModal } from './SelectLocationModal'

const harbour = { id: 'harbour', name: 'Harbour' } as Location
const market = { id: 'market', name: 'Market' } as Location

test('a location is chosen by a tap, then confirmed', () => {
  const onSelect = jest.fn()
  const chooser = (locations: Location[]) => (
    <SelectLocationModal visible locations={locations} onSelect={onSelect} onCancel={jest.fn()} />
  )
  render(chooser([harbour, market]))
  const proceed = () => fireEvent.press(screen.getByRole('button', { name: 'Continue' }))

  proceed()
  expect(onSelect).not.toHaveBeenCalled()
  fireEvent.press(screen.getByRole('radio', { name: 'Harbour' }))
  fireEvent.press(screen.getByRole('radio', { name: 'Market' }))
  expect(screen.getByRole('radio', { checked: true })).toHaveProp('accessibilityLabel', 'Market')
  proceed()
  expect(onSelect.mock.calls).toEqual([[market]])

  screen.rerender(chooser([harbour]))
  proceed()
  expect(onSelect).toHaveBeenCalledTimes(1)
})

test('two locations that were both named after the business are told apart', () => {
  const places = [market, { ...market, id: 'second', nickname: 'Station' }]
  render(<SelectLocationModal visible locations={places} onSelect={jest.fn()} onCancel={jest.fn()} />)
  screen.getByRole('radio', { name: 'Market' })
  screen.getByRole('radio', { name: 'Station · Market' })
})

test.each([
  { error: 'Disk full', retryCount: 0, shows: ['Disk full', 'Startup'] },
  {
    error: '',
    retryCount: 2,
    shows: ['An unexpected error occurred while loading application data.', 'Attempt 3'],
  },
])('a failed start says "$shows.0"', ({ shows, ...failure }) => {
  const onRetry = jest.fn()
  render(<InitializationErrorScreen {...failure} onRetry={onRetry} />)
  for (const text of shows) expect(screen.getByText(text)).toBeVisible()
  fireEvent.press(screen.getByRole('button', { name: 'Try again' }))
  expect(onRetry).toHaveBeenCalledTimes(1)
})

test('a register that is open in another tab says so, and blames no network', () => {
  const error = `Failed to initialize database: ${OPEN_ELSEWHERE}`
  render(<InitializationErrorScreen error={error} retryCount={0} onRetry={jest.fn()} />)
  expect(screen.getByRole('header', { name: 'The register is open in another tab' })).toBeVisible()
  expect(screen.getByRole('button', { name: 'Use it here' })).toBeVisible()
  expect(screen.queryByText(/network/)).toBeNull()
})

test('a screen that fails to draw can be drawn again', () => {
  jest.spyOn(console, 'error').mockImplementation()
  let isBroken = true
  const Fragile = () => {
    if (isBroken) throw new Error('No such field')
    return <Text>Register</Text>
  }
  render(
    <ErrorBoundary>
      <Fragile />
    </ErrorBoundary>,
  )
  expect(screen.getByText('Something went wrong')).toBeVisible()
  expect(screen.getByText('No such field')).toBeVisible()
  isBroken = false
  fireEvent.press(screen.getByRole('button', { name: 'Try Again' }))
  expect(screen.getByText('Register')).toBeVisible()
})
