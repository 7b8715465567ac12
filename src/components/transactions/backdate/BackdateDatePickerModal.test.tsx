import { signInToShop } from '@test/shop'
import { fill, press, renderScreen } from '@test/render-screen'

import { screen } from '@testing-library/react-native'

import { BackdateDatePickerModal } from './BackdateDatePickerModal'

jest.mock('react-native-paper-dates', () => {
  throw new Error('The calendar could not be fetched')
})

test('without a calendar the date is typed, and held to its bounds', async () => {
  await signInToShop()
  const onConfirm = jest.fn()
  const dates = { initialDate: new Date('2025-03-15T10:30'), minDate: new Date(2025, 0, 1) }
  await renderScreen(<BackdateDatePickerModal visible {...dates} onConfirm={onConfirm} onClose={jest.fn()} />)
  await press('Change Date')
  for (const [text, outcome] of [
    ['2024-12-31', /cannot be earlier/],
    ['2999-01-01', /later than now/],
    ['2025-02-03', 'Monday, February 3, 2025'],
  ] as const) {
    await fill('Please enter the date (YYYY-MM-DD):', text)
    await press('OK')
    await screen.findByText(outcome)
  }
  await press('Update Date')
  expect(onConfirm.mock.calls).toEqual([[new Date('2025-02-03T10:30')]])
})
