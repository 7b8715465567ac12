import { fireEvent, render, screen } from '@testing-library/react-native'
import type { ReactElement } from 'react'
import { Modal, Text } from 'react-native'
import { BottomCenterModal } from './spare/BottomCenterModal'
import { CenteredModalSheet } from './CenteredModalSheet'
import { ConfirmationDialog } from './ConfirmationDialog'
import { FloatingModal } from './FloatingModal'

const onClose = jest.fn()
const onConfirm = jest.fn()
const onBackPress = jest.fn()
beforeEach(() => jest.clearAllMocks())

const body = <Text>Body</Text>
const closes = (act: () => void) => {
  onClose.mockClear()
  act()
  return onClose.mock.calls.length === 1
}

test.each<{ why: string; modal: ReactElement; beside: boolean }>([
  {
    why: 'a sheet has its own close button',
    modal: (
      <CenteredModalSheet visible onClose={onClose} title="Sheet">
        {body}
      </CenteredModalSheet>
    ),
    beside: false,
  },
  {
    why: 'a floating editor',
    modal: (
      <FloatingModal visible onClose={onClose} title="Editor">
        {body}
      </FloatingModal>
    ),
    beside: true,
  },
  {
    why: 'a picker',
    modal: (
      <BottomCenterModal visible onClose={onClose}>
        {body}
      </BottomCenterModal>
    ),
    beside: true,
  },
  {
    why: 'a question wants an answer',
    modal: (
      <ConfirmationDialog visible title="Sure?" description="Body" onCancel={onClose} onConfirm={onConfirm} />
    ),
    beside: false,
  },
])('the system back action closes, a press beside the card: $beside ($why)', ({ modal, beside }) => {
  render(modal)
  expect(closes(() => fireEvent(screen.UNSAFE_getByType(Modal), 'requestClose'))).toBe(true)
  const backdrop = screen.queryByTestId('backdrop')
  expect(closes(() => backdrop && fireEvent(backdrop, 'responderRelease'))).toBe(beside)
  expect(closes(() => fireEvent(screen.getByText('Body'), 'responderRelease'))).toBe(false)
  expect(onConfirm).not.toHaveBeenCalled()
})

test.each([
  {
    why: 'with a way back',
    props: { showBackButton: true, onBackPress },
    name: 'Go back',
    called: onBackPress,
  },
  { why: 'without one', props: { showBackButton: true }, name: 'Go back', called: onClose },
  { why: 'a close button', props: { onBackPress }, name: 'Close', called: onClose },
])('the button of a sheet: $why', ({ props, name, called }) => {
  render(<CenteredModalSheet visible onClose={onClose} {...props} />)
  fireEvent.press(screen.getByRole('button', { name }))
  expect([onClose, onBackPress].filter((handler) => handler.mock.calls.length)).toEqual([called])
})

test('a disabled confirm button confirms nothing', () => {
  const editor = (disabled: boolean) => (
    <FloatingModal
      visible
      onClose={onClose}
      onConfirm={onConfirm}
      title="Editor"
      confirmDisabled={disabled}
    />
  )
  render(editor(true))
  fireEvent.press(screen.getByRole('button', { name: 'Save' }))
  expect(onConfirm).not.toHaveBeenCalled()
  screen.rerender(editor(false))
  fireEvent.press(screen.getByRole('button', { name: 'Save' }))
  expect(onConfirm).toHaveBeenCalledTimes(1)
})
