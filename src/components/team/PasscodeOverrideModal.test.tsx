import { act, fireEvent, render, screen, waitFor } from '@testing-library/react-native'
import { Modal, Vibration } from 'react-native'

import { countPinTry } from '@/services/domain/team-service/pin-tries'

import { PasscodeOverrideModal } from './PasscodeOverrideModal'

const onClose = jest.fn()
const onSuccess = jest.fn()
const press = (digits: string) =>
  [...digits].forEach((name) => fireEvent.press(screen.getByRole('button', { name })))

beforeEach(() => {
  jest.clearAllMocks()
  jest.spyOn(Vibration, 'vibrate').mockImplementation()
})

const pad = (over: object = {}) => <PasscodeOverrideModal visible {...{ onClose, onSuccess, ...over }} />

test('without a check of its own, and without a reserved PIN, no code opens', async () => {
  render(pad())
  press('0000')
  await screen.findByText('Invalid passcode')
  screen.getByLabelText('0 of 4 digits entered')
  expect(Vibration.vibrate).toHaveBeenCalledWith(400)
  expect(onSuccess).not.toHaveBeenCalled()
})

test('a code of the asked length is checked, and opens', async () => {
  const validateCode = jest.fn(async () => true)
  render(pad({ maxLength: 6, validateCode }))
  press('123456')
  await waitFor(() => expect(onSuccess).toHaveBeenCalledTimes(1))
  expect(validateCode).toHaveBeenCalledWith('123456')
})

test('who closes the pad during a check gets nothing', async () => {
  let answer = (_isValid: boolean) => {}
  const validateCode = jest.fn(() => new Promise<boolean>((resolve) => (answer = resolve)))
  render(pad({ validateCode }))
  press('1234')
  await waitFor(() => expect(validateCode).toHaveBeenCalled())
  act(() => screen.UNSAFE_getByType(Modal).props.onRequestClose())
  expect(onClose).toHaveBeenCalledTimes(1)
  screen.rerender(pad({ visible: false }))
  await act(async () => answer(true))
  expect(onSuccess).not.toHaveBeenCalled()
})

test('a code can be corrected while it is checked, and a refusal stays on show', async () => {
  const answers: ((isValid: boolean) => void)[] = []
  const validateCode = jest.fn(() => new Promise<boolean>((resolve) => answers.push(resolve)))
  render(pad({ validateCode, invalidMessage: 'Enter a valid owner or manager PIN' }))
  const erase = () => fireEvent.press(screen.getByRole('button', { name: 'Delete' }))
  press('12345')
  await waitFor(() => expect(validateCode).toHaveBeenLastCalledWith('1234'))
  erase()
  press('9')
  await waitFor(() => expect(validateCode).toHaveBeenLastCalledWith('1239'))

  await act(async () => answers[0]!(false))
  erase()
  screen.getByText('Enter a valid owner or manager PIN')
  await act(async () => answers[1]!(true))
  expect(onSuccess).toHaveBeenCalledTimes(1)
})

test('who guesses waits here as at the clock-in, also at a pad that was opened anew', async () => {
  jest.useFakeTimers()
  for (let guess = 0; guess < 15; guess++) countPinTry()
  const validateCode = jest.fn(async () => true)
  render(pad({ validateCode }))
  press('1234')
  await act(() => jest.advanceTimersByTimeAsync(9000))
  expect(validateCode).not.toHaveBeenCalled()
  await act(() => jest.advanceTimersByTimeAsync(20_000))
  expect(onSuccess).toHaveBeenCalledTimes(1)
  jest.useRealTimers()
})
