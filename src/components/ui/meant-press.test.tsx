import { act, fireEvent, render, screen } from '@testing-library/react-native'
import { useState } from 'react'

import { Button } from './Button'
import { ignoreSecondTap, noteSurprise } from './meant-press'

const press = (name: string, pageX: number, pageY = 700) =>
  fireEvent.press(screen.getByRole('button', { name }), { nativeEvent: { pageX, pageY } })

const counts = { next: 0, beside: 0 }

/** A button that another one takes the place of. */
function Steps() {
  const [isNext, setNext] = useState(false)
  return (
    <>
      <Button
        label={isNext ? 'Pay' : 'Charge'}
        onPress={() => (isNext ? void counts.next++ : setNext(true))}
      />
      <Button label="Add" onPress={() => void counts.beside++} />
    </>
  )
}

beforeEach(() => {
  jest.useFakeTimers()
  Object.assign(counts, { next: 0, beside: 0 })
  render(<Steps />)
})
afterEach(() => jest.useRealTimers())

test('the second tap of a double tap is not meant for what has come up on its spot', () => {
  press('Charge', 100)
  press('Pay', 110)
  act(() => jest.advanceTimersByTime(300))
  press('Pay', 110)
  expect(counts.next).toBe(0)
  act(() => jest.advanceTimersByTime(400))
  press('Pay', 110)
  expect(counts.next).toBe(1)
})

test('a tap on another spot, and a second one on the same button, are meant, unless it led elsewhere', () => {
  press('Charge', 100)
  press('Add', 300)
  press('Add', 300)
  expect(counts.beside).toBe(2)
  ignoreSecondTap()
  press('Add', 300)
  expect(counts.beside).toBe(2)
})

test('nothing is pressed right after a surprise', () => {
  noteSurprise()
  press('Add', 300)
  act(() => jest.advanceTimersByTime(400))
  press('Add', 300)
  expect(counts.beside).toBe(1)
})
