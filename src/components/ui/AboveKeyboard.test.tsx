import { act, fireEvent, render, screen } from '@testing-library/react-native'
import { DeviceEventEmitter, KeyboardAvoidingView, View } from 'react-native'

import { AboveKeyboard } from './AboveKeyboard'

const tell = (event: string, screenY: number) =>
  act(async () => DeviceEventEmitter.emit(event, { endCoordinates: { screenY, height: 0 } }))

test.each([
  { where: 'in the whole window', top: 0 },
  { where: 'in a panel below headers', top: 112 },
])('the room made for the keyboard is as high as it, and given back whole: $where', async ({ top }) => {
  render(
    <AboveKeyboard>
      <View />
    </AboveKeyboard>,
  )
  const frame = screen.UNSAFE_getAllByType(View)[0]!
  const room = () => screen.UNSAFE_getByType(KeyboardAvoidingView).findByType('View' as never)
  const layout = { x: 0, y: 0, width: 390, height: 844 - top }
  frame.instance.measure = (answer: (...place: number[]) => void) => answer(0, 0, 390, layout.height, 0, top)
  for (const view of [frame, room()]) {
    await act(async () => fireEvent(view, 'layout', { nativeEvent: { layout }, persist: () => undefined }))
  }

  await tell('keyboardDidShow', 544)
  expect(room()).toHaveStyle({ paddingBottom: 300 })
  await tell('keyboardDidHide', 772)
  expect(room()).toHaveStyle({ paddingBottom: 0 })
})
