import { useEffect, useRef, useState, type ReactNode } from 'react'
import { Keyboard, KeyboardAvoidingView, StyleSheet, View } from 'react-native'

/** A window that reaches under the system bars is no longer resized when the keyboard opens: this gives way instead. */
export function AboveKeyboard({ children }: { children: ReactNode }) {
  // Android gives a closed keyboard the height of the system bars, which would leave a gap.
  const [isClosed, setClosed] = useState(false)
  useEffect(() => {
    const listeners = [
      Keyboard.addListener('keyboardDidShow', () => setClosed(false)),
      Keyboard.addListener('keyboardDidHide', () => setClosed(true)),
    ]
    return () => listeners.forEach((listener) => listener.remove())
  }, [])

  // The keyboard's place is told within the window, while the view knows its own only within its parent.
  const frame = useRef<View>(null)
  const [top, setTop] = useState(0)
  const findTop = () => frame.current?.measure((_x, _y, _width, _height, _pageX, pageY) => setTop(pageY))

  return (
    <View ref={frame} onLayout={findTop} style={styles.fill}>
      <KeyboardAvoidingView
        behavior="padding"
        enabled={!isClosed}
        keyboardVerticalOffset={top}
        style={styles.fill}
      >
        {children}
      </KeyboardAvoidingView>
    </View>
  )
}

const styles = StyleSheet.create({ fill: { flex: 1 } })
