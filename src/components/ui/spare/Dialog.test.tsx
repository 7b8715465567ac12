/*
 * Checks that the dialog reports itself gone only after its fade, whichever way it is left, and
 * that a running action blocks its buttons but not the way out. Fake timers step through the 500
 * ms animation.
 */
import { act, fireEvent, render, screen } from '@testing-library/react-native'
import { useState } from 'react'
import { Modal, Text } from 'react-native'
import { Dialog } from './Dialog'

const onConfirm = jest.fn()

/**
 * Plays the owner of the dialog. Its text turns from "asking" to "done" only when the dialog calls
 * `setVisible(false)`, which makes that call visible to the tests.
 */
function Question({ isLoading }: { isLoading?: boolean }) {
  const [visible, setVisible] = useState(true)
  return (
    <Dialog
      visible={visible}
      setVisible={setVisible}
      title="Delete account?"
      description="It cannot be undone."
      onConfirm={onConfirm}
      isLoading={isLoading}
      animationDuration={500}
    >
      <Text>{visible ? 'asking' : 'done'}</Text>
    </Dialog>
  )
}

beforeEach(() => {
  jest.useFakeTimers()
  jest.clearAllMocks()
})
afterEach(() => jest.useRealTimers())

test.each([
  { why: 'Cancel', leave: () => fireEvent.press(screen.getByText('Cancel')), confirmed: 0 },
  { why: 'Okay', leave: () => fireEvent.press(screen.getByText('Okay')), confirmed: 1 },
  {
    why: 'a press on its card',
    // The event climbs from the text to the nearest ancestor that handles it.
    leave: () => fireEvent(screen.getByText('It cannot be undone.'), 'responderRelease'),
    confirmed: 0,
  },
  {
    why: 'the system back action',
    leave: () => fireEvent(screen.UNSAFE_getByType(Modal), 'requestClose'),
    confirmed: 0,
  },
])('is told to be gone when it has faded out: $why', ({ leave, confirmed }) => {
  render(<Question />)
  // 600 ms is past the 500 ms opening.
  act(() => jest.advanceTimersByTime(600))
  leave()
  // 400 of 500 ms: still fading. The next 200 pass the end.
  act(() => jest.advanceTimersByTime(400))
  expect(screen.getByText('asking')).toBeTruthy()
  act(() => jest.advanceTimersByTime(200))
  expect(screen.getByText('done')).toBeTruthy()
  expect(onConfirm).toHaveBeenCalledTimes(confirmed)
})

test('takes no answer while its action runs, but can be left', () => {
  render(<Question isLoading />)
  const [cancel, confirm] = screen.getAllByRole('button')
  expect(cancel).toBeDisabled()
  expect(confirm).toBeDisabled()
  fireEvent(screen.UNSAFE_getByType(Modal), 'requestClose')
  act(() => jest.advanceTimersByTime(1000))
  expect(screen.getByText('done')).toBeTruthy()
})
