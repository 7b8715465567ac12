import { Alert } from 'react-native'

import { alertQueue, pinPad } from './alert-queue'
import { reportAppState } from './app-state.node'
import { showSystemAlert } from './system-alerts'

const alert = jest.spyOn(Alert, 'alert').mockImplementation()
const titles = () => alert.mock.calls.map(([title]) => title)
const answer = (dialog: number) => alert.mock.calls[dialog]![2]![0]!.onPress!()
const dismiss = (dialog: number) => alert.mock.calls[dialog]![3]!.onDismiss!()

beforeEach(() => {
  alertQueue.setState({ alerts: [] })
  pinPad.setState('away')
  alert.mockClear()
})

test('an alert waits until the one before is answered or dismissed', () => {
  const onPress = jest.fn()
  showSystemAlert('This money is not recorded')
  showSystemAlert('Discard changes?', undefined, [
    { text: 'Keep editing', style: 'cancel', onPress },
    { text: 'Discard' },
  ])
  showSystemAlert('Printer offline')
  expect(titles()).toEqual(['This money is not recorded'])

  answer(0)
  expect(titles()).toHaveLength(2)
  dismiss(1)
  expect(onPress).toHaveBeenCalledTimes(1)
  expect(titles()[2]).toBe('Printer offline')
})

test('an alert that came while the app was paused is shown on its return, and still wants its answer', () => {
  reportAppState(false)
  showSystemAlert('This money is not recorded')
  showSystemAlert('Printer offline')
  reportAppState(true)
  dismiss(0)
  expect(titles()).toEqual(['This money is not recorded', 'This money is not recorded'])

  answer(1)
  expect(titles().at(-1)).toBe('Printer offline')
})

test('a question stays beneath the PIN pad, also on a return to the app, and is asked after the PIN', () => {
  showSystemAlert('Delete item?', undefined, [{ text: 'Delete', onPress: jest.fn() }])
  pinPad.setState('rising')
  reportAppState(true)
  pinPad.setState('shown')
  reportAppState(true)
  expect(titles()).toHaveLength(1)

  pinPad.setState('away')
  expect(titles()).toHaveLength(2)
})
