import { act, fireEvent, render, screen } from '@testing-library/react-native'
import { useState } from 'react'
import { Text } from 'react-native'
import { Snackbar } from './spare/Snackbar'
import { SuccessToast } from './SuccessToast'
import { useSnackbar } from './spare/useSnackbar'

const gone = jest.fn()
const wait = (ms: number) => act(() => jest.advanceTimersByTime(ms))

beforeEach(() => {
  jest.useFakeTimers()
  jest.clearAllMocks()
})
afterEach(() => jest.useRealTimers())

test('a toast hides itself 3 seconds after it was shown, whatever it says by then', () => {
  const toast = (message: string, visible = true) => (
    // A new handler at each draw, as callers give it.
    <SuccessToast visible={visible} message={message} onHide={() => gone(message)} />
  )
  render(toast('Saved'))
  wait(2000)
  screen.rerender(toast('Sent'))
  wait(999)
  expect(gone).not.toHaveBeenCalled()
  wait(1)
  expect(gone.mock.calls).toEqual([['Sent']])

  screen.rerender(toast('Saved', false))
  screen.rerender(toast('Saved'))
  wait(1000)
  screen.unmount()
  wait(5000)
  expect(gone).toHaveBeenCalledTimes(1)
})

test('a snackbar without a duration stays; its action leaves it up', () => {
  const undo = jest.fn()
  render(
    <Snackbar
      visible
      message="Deleted"
      duration={0}
      onDismiss={gone}
      action={{ label: 'Undo', onPress: undo }}
    />,
  )
  wait(60_000)
  fireEvent.press(screen.getByText('UNDO'))
  expect([undo.mock.calls.length, gone.mock.calls.length]).toEqual([1, 0])
  fireEvent.press(screen.getByRole('button', { name: 'Close' }))
  expect(gone).toHaveBeenCalledTimes(1)
})

test('redrawing the screen does not restart the time of its snackbar', () => {
  function Screen() {
    const { showSnackbar, SnackbarComponent } = useSnackbar()
    const [draws, draw] = useState(0)
    return (
      <>
        <Text onPress={() => showSnackbar('Item created successfully', { type: 'success' })}>Create</Text>
        <Text onPress={() => draw(draws + 1)}>Redraw</Text>
        <SnackbarComponent />
      </>
    )
  }
  render(<Screen />)
  fireEvent.press(screen.getByText('Create'))
  wait(3000)
  fireEvent.press(screen.getByText('Redraw'))
  expect(screen.getByText('Item created successfully')).toBeTruthy()
  wait(1000)
  expect(screen.queryByText('Item created successfully')).toBeNull()
})
