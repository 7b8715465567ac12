import { Component, createElement } from 'react'

type Handler = 'onFocus' | 'onBlur' | 'onChange' | 'onSubmitEditing'
type FieldProps = { [Name in Handler]?: (event: object) => void }

/** React Native tells the focus by this very module: a mock would be another one. */
const getState = () =>
  jest.requireActual('react-native/Libraries/Components/TextInput/TextInputState').default

/** Android's half of a text field: it takes the focus when it is told to, and says so. */
export class Field extends Component<FieldProps> {
  focus = () => getState().focusTextInput(this)
  blur = () => getState().blurTextInput(this)
  render = () => createElement('TextInput', this.props)
}

const orders = {
  focus: ({ props }: Field) => props.onFocus?.({ nativeEvent: {} }),
  blur: ({ props }: Field) => props.onBlur?.({ nativeEvent: {} }),
  setTextAndSelection: () => undefined,
}

/** In place of `AndroidTextInputNativeComponent`. */
export const nativeField = { __esModule: true, default: Field, Commands: orders }
