import { useEffect, useState, type ReactNode } from 'react'
import { Keyboard, KeyboardAvoidingView, StyleSheet } from 'react-native'

/** A window that reaches under the system bars is no longer resized when the keyboard opens: this gives way instead. */
export function AboveKeyboard({ children }: { children: ReactNode }) {
  // Android tells of a closed keyboard as of one as high as the system bars, which would leave that gap.
  const [isClosed, setClosed] = useState(false)
  useEffect(() => {
    const listeners = [
      Keyboard.addListener('keyboardDidShow', () => setClosed(false)),
      Keyboard.addListener('keyboardDidHide', () => setClosed(true)),
    ]
    return () => listeners.forEach((listener) => listener.remove())
  }, [])

  return (
    <KeyboardAvoidingView behavior="padding" enabled={!isClosed} style={styles.fill}>
      {children}
    </KeyboardAvoidingView>
  )
}

const styles = StyleSheet.create({ fill: { flex: 1 } })
