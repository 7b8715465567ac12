import { act, fireEvent, render, screen } from '@testing-library/react-native'
import { Modal } from 'react-native'
import { queueAlert as showAlert, type AlertButton } from '@/services/platform/device/alert-queue'
import { AlertHost } from './AlertHost'

/** A glance: until then it takes no press. */
const see = () => act(() => jest.advanceTimersByTime(400))
const back = () => fireEvent(screen.UNSAFE_getByType(Modal), 'requestClose')

beforeEach(() => jest.useFakeTimers())
afterEach(() => jest.useRealTimers())

test('two alerts are asked one after the other, and each is answered once', () => {
  const onPress = jest.fn()
  render(<AlertHost />)
  act(() => {
    showAlert('Delete item?', 'It leaves every ticket.', [{ text: 'Delete', style: 'destructive', onPress }])
    showAlert('Printer')
  })
  expect(screen.queryByText('Printer')).toBeNull()

  const button = screen.getByRole('button', { name: 'Delete' })
  // A finger that was on its way when the alert came.
  fireEvent.press(button)
  see()
  act(() => {
    fireEvent.press(button)
    fireEvent.press(button)
  })
  expect(onPress).toHaveBeenCalledTimes(1)

  expect(screen.getByText('Printer')).toBeTruthy()
  see()
  fireEvent.press(screen.getByRole('button', { name: 'OK' }))
  expect(screen.queryByText('Printer')).toBeNull()
})

test.each<{ why: string; buttons: (AlertButton['style'] | undefined)[]; answer: number | null }>([
  { why: 'cancels', buttons: ['default', 'cancel'], answer: 1 },
  { why: 'takes the only way out', buttons: [undefined], answer: 0 },
  { why: 'chooses nothing for the user', buttons: ['default', 'destructive'], answer: null },
])('the system back action $why', ({ buttons, answer }) => {
  const pressed = jest.fn()
  render(<AlertHost />)
  act(() =>
    showAlert(
      'Question',
      undefined,
      buttons.map((style, index) => ({ text: `${index}`, style, onPress: () => pressed(index) })),
    ),
  )
  back()
  expect(pressed.mock.calls).toEqual(answer === null ? [] : [[answer]])
  see()
  if (answer === null) fireEvent.press(screen.getByText('0'))
})
