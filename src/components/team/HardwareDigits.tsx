/*
 * Turns the edits of an invisible, focused text field into single digit and delete calls. The
 * parent owns the digits.
 */
import { StyleSheet, TextInput } from 'react-native'

export interface HardwareDigitsProps {
  digits: string
  onDigit: (digit: string) => void
  onDelete: () => void
}

/** Lets a keyboard type the digits. Android gives its keys to a focused text field only. */
export function HardwareDigits({ digits, onDigit, onDelete }: HardwareDigitsProps) {
  return (
    <TextInput
      autoFocus
      caretHidden
      contextMenuHidden
      showSoftInputOnFocus={false}
      autoComplete="off"
      importantForAccessibility="no"
      style={styles.unseen}
      testID="hardware-digits"
      value={digits}
      onChangeText={(text) => {
        // With '12' held, '123' calls `onDigit('3')`. A shorter text means one delete, however
        // many characters are gone.
        if (text.length < digits.length) onDelete()
        else for (const digit of text.slice(digits.length)) onDigit(digit)
      }}
    />
  )
}

const styles = StyleSheet.create({ unseen: { position: 'absolute', width: 1, height: 1, opacity: 0 } })
