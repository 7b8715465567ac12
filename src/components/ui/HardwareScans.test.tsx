import { fireEvent, render, screen } from '@testing-library/react-native'

import { HardwareScans } from './HardwareScans'

const ENTER = '\n'
const ERASE = '\b'

/** Types as into Android's field, which no order empties while a scanner is at work. */
function type(keys: string) {
  const texts = new Map<unknown, string>()
  for (const key of keys) {
    const field = screen.getByTestId('hardware-scans')
    const text = texts.get(field) ?? ''
    if (key === ENTER) fireEvent(field, 'submitEditing', { nativeEvent: { text } })
    else {
      texts.set(field, key === ERASE ? text.slice(0, -1) : text + key)
      fireEvent.changeText(field, texts.get(field))
    }
  }
}

test.each([
  { why: 'one code after another', keys: '4001\n4002\n', codes: ['4001', '4002'] },
  { why: 'the same item twice', keys: '4001\n4001\n', codes: ['4001', '4001'] },
  { why: 'a code that begins as the last one', keys: '12\n123\n', codes: ['12', '123'] },
  { why: 'a second Enter sells nothing again', keys: '4001\n\n', codes: ['4001'] },
  { why: 'a key that erases costs no scan', keys: '4001\n\b4002\n', codes: ['4001', '4002'] },
])('each scan is heard on its own: $why', ({ keys, codes }) => {
  const onScan = jest.fn()
  render(<HardwareScans onScan={onScan} />)
  type(keys)
  expect(onScan.mock.calls.flat()).toEqual(codes)
})

test('in a browser, the Enter of a code that was begun at a sheet presses nothing beneath it', () => {
  const page = new EventTarget()
  Object.assign(globalThis, { document: page, HTMLInputElement: class {}, HTMLTextAreaElement: class {} })
  const { HardwareScans: InBrowser } =
    jest.requireActual<typeof import('./HardwareScans')>('./HardwareScans.web')
  const type = (key: string) => Object.assign(new Event('keydown', { cancelable: true }), { key })

  const { rerender } = render(<InBrowser key="sheet" onScan={jest.fn()} />)
  page.dispatchEvent(type('4'))
  rerender(<InBrowser key="screen" onScan={jest.fn()} />)
  const enter = type('Enter')
  page.dispatchEvent(enter)
  expect(enter.defaultPrevented).toBe(true)
})
