/*
 * Mounts one browser pad, puts a second above it and removes it again, checking after each step
 * which one receives the key.
 */
import { render, screen } from '@testing-library/react-native'

import { HardwareDigits } from './HardwareDigits.web'

/**
 * A bare event target serves as the document on which the pads listen for keydown.
 */
const page = new EventTarget()
const type = (key: string) => page.dispatchEvent(Object.assign(new Event('keydown'), { key }))

beforeAll(() => Object.assign(globalThis, { document: page }))

test('in a browser only the topmost pad hears the keyboard', () => {
  const [approval, lock] = [jest.fn(), jest.fn()]
  const pads = (isLocked: boolean) => (
    <>
      <HardwareDigits digits="" onDigit={approval} onDelete={jest.fn()} />
      {isLocked && <HardwareDigits digits="" onDigit={lock} onDelete={jest.fn()} />}
    </>
  )
  render(pads(false))
  type('1')
  screen.rerender(pads(true))
  type('2')
  screen.rerender(pads(false))
  type('3')
  expect(approval.mock.calls).toEqual([['1'], ['3']])
  expect(lock.mock.calls).toEqual([['2']])
})
