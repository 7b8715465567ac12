import { act, fireEvent, render, screen } from '@testing-library/react-native'
import { DeviceEventEmitter, View } from 'react-native'

import { AboveKeyboard } from './AboveKeyboard'

test('the room made for the keyboard is given back whole', async () => {
  render(
    <AboveKeyboard>
      <View />
    </AboveKeyboard>,
  )
  const layout = { x: 0, y: 0, width: 390, height: 844 }
  await act(async () =>
    fireEvent(screen.root, 'layout', { nativeEvent: { layout }, persist: () => undefined }),
  )
  const tell = (event: string, screenY: number) =>
    act(async () => DeviceEventEmitter.emit(event, { endCoordinates: { screenY, height: 0 } }))

  await tell('keyboardDidShow', 544)
  expect(screen.root).toHaveStyle({ paddingBottom: 300 })
  await tell('keyboardDidHide', 772)
  expect(screen.root).toHaveStyle({ paddingBottom: 0 })
})
