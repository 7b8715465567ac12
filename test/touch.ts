import { act, fireEvent, screen, waitFor } from '@testing-library/react-native'
import { Platform, TextInput } from 'react-native'
import type { ReactTestInstance } from 'react-test-renderer'

import type { Field } from './native-field'

// Taps and scans as they go on a device. Which of them a control gets is decided by React Native's own scroll view and
// text field, so a test that imports this takes them out of their mocks:
//
//   jest.unmock('react-native/Libraries/Components/RefreshControl/RefreshControl')
//   jest.unmock('react-native/Libraries/Components/ScrollView/ScrollView')
//   jest.unmock('react-native/Libraries/Components/TextInput/TextInput')
//   jest.mock(
//     'react-native/Libraries/Components/TextInput/AndroidTextInputNativeComponent',
//     () => require('@test/native-field').nativeField,
//   )

/** 26 is Android 8, 29 Android 10, 34 Android 14. */
export const runOnAndroid = (apiLevel: number): void =>
  void jest.spyOn(Platform, 'Version', 'get').mockReturnValue(apiLevel)

function viewsAround(control: ReactTestInstance): ReactTestInstance[] {
  const around = control.parent ? viewsAround(control.parent) : []
  return typeof control.type === 'string' ? [...around, control] : around
}

let taps = 0

/** Each view around a control may take the touch for itself before the control hears of it. */
export async function touch(control: ReactTestInstance): Promise<void> {
  const nativeEvent = { pageX: 100 * ++taps, pageY: 0, touches: [] }
  const begin = { target: {}, nativeEvent }
  await act(async () => {
    const taker = viewsAround(control).find(({ props }) => props.onStartShouldSetResponderCapture?.(begin))
    if (!taker) return void fireEvent.press(control)
    taker.props.onResponderGrant?.(begin)
    taker.props.onResponderRelease?.(begin)
  })
}

/** As `press` does, which goes past all that lies around the control. */
export const tap = async (name: string | RegExp, role = 'button'): Promise<void> =>
  touch(await screen.findByRole(role, { name, busy: false }))

export const findFocused = () => TextInput.State.currentlyFocusedInput() as unknown as Field | null
const texts = new WeakMap<Field, string>()

/** A scanner is a keyboard: its keys go to the field that has the focus, if there is one. */
export async function scan(code: string): Promise<void> {
  await waitFor(() => expect(findFocused()).not.toBeNull())
  const field = findFocused()!
  const text = (texts.get(field) ?? '') + code
  texts.set(field, text)
  await act(async () => {
    field.props.onChange?.({ nativeEvent: { text, eventCount: 1 } })
    field.props.onSubmitEditing?.({ nativeEvent: { text } })
  })
}
