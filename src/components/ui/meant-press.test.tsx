import { act, fireEvent, render, screen } from '@testing-library/react-native'
import { useLayoutEffect, useState } from 'react'
import { Text } from 'react-native'

import { Button } from './Button'
import { useLayer } from './layers'
import * as meantPress from './meant-press'
import { PressableOpacity } from './PressableOpacity'

const pressed: string[] = []

/** "Charge" makes way for "Pay". */
function Till() {
  const [isCharged, setCharged] = useState(false)
  const button = (label: string) => (
    <Button
      key={label}
      label={label}
      onPress={() => {
        pressed.push(label)
        if (label === 'Charge') setCharged(true)
      }}
    />
  )
  return (
    <>
      {button(isCharged ? 'Pay' : 'Charge')}
      {button('Print')}
      <PressableOpacity onPress={() => void pressed.push('Soda')}>
        <Text>Soda</Text>
      </PressableOpacity>
    </>
  )
}

/** Each test has its own time: the last press outlives its screen. */
let start = 0
const tap = (name: string, at: number, pageX = 100) =>
  fireEvent.press(screen.getByRole('button', { name }), {
    nativeEvent: { pageX, pageY: 700, timestamp: start + at },
  })
const wait = (ms: number) => act(() => jest.advanceTimersByTime(ms))

beforeEach(() => {
  jest.useFakeTimers()
  pressed.length = 0
  start += 60_000
  render(<Till />)
})
afterEach(() => jest.useRealTimers())

test.each([
  { why: 'a double tap hits nothing that comes up in its place', taps: [['Pay', 150]], counted: [] },
  { why: 'a tap on another spot is meant', taps: [['Pay', 150, 130]], counted: ['Pay'] },
  { why: 'a later one too', taps: [['Pay', 450]], counted: ['Pay'] },
  {
    why: 'each tap on an item adds one',
    taps: [
      ['Soda', 150, 300],
      ['Soda', 270, 300],
      ['Soda', 390, 300],
    ],
    counted: ['Soda', 'Soda', 'Soda'],
  },
  {
    why: 'a button is pressed once by a double tap',
    taps: [
      ['Print', 150, 300],
      ['Print', 300, 300],
      ['Print', 900, 300],
    ],
    counted: ['Print', 'Print'],
  },
] satisfies { why: string; taps: [string, number, number?][]; counted: string[] }[])(
  '$why',
  ({ taps, counted }) => {
    tap('Charge', 0)
    for (const [name, at, x] of taps) tap(name, at, x)
    expect(pressed).toEqual(['Charge', ...counted])
  },
)

test('it counts when a tap was, not when a slow device comes to it', () => {
  tap('Charge', 0)
  wait(3000)
  tap('Pay', 150)
  expect(pressed).toEqual(['Charge'])
})

test('an impatient tap is not meant for what was not yet to be seen', () => {
  tap('Charge', 0)
  wait(2000)
  meantPress.noteNewView()
  tap('Pay', 1990)
  expect(pressed).toEqual(['Charge'])
  tap('Pay', 2500)
  expect(pressed).toEqual(['Charge', 'Pay'])
})

test('a dialog is new, or gone, as soon as that is drawn', () => {
  const noted = jest.spyOn(meantPress, 'noteNewView')
  const notedBefore: number[] = []
  function Dialog({ isOpen }: { isOpen: boolean }) {
    useLayer(isOpen)
    return null
  }
  function Sale({ isOpen }: { isOpen: boolean }) {
    useLayoutEffect(() => void notedBefore.push(noted.mock.calls.length))
    return <Dialog isOpen={isOpen} />
  }
  const { rerender } = render(<Sale isOpen />)
  rerender(<Sale isOpen={false} />)
  expect(notedBefore).toEqual([1, 2])
})

test('a press by a key is always meant: a browser puts them all on one spot', () => {
  const press = (name: string) =>
    fireEvent.press(screen.getByRole('button', { name }), {
      nativeEvent: { pageX: 0, pageY: 0, detail: 0 },
      timeStamp: start,
    })
  for (const name of ['Charge', 'Pay', 'Print']) press(name)
  expect(pressed).toEqual(['Charge', 'Pay', 'Print'])
})
