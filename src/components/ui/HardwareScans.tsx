import { useEffect, useRef, useState } from 'react'
import { StyleSheet, TextInput } from 'react-native'

export interface HardwareScansProps {
  onScan: (code: string) => void
}

/** Looks regularly whether another field still has the focus: no event tells when it has lost it or is gone. */
const FOCUS_CHECK_MS = 200

/**
 * Hears a scanner while no field is being typed in. Android gives its keys only to a focused text field, and its Enter
 * to a focused button. So an unseen field has the focus.
 */
export function HardwareScans(props: HardwareScansProps) {
  const [edition, setEdition] = useState(0)
  const renew = () => setEdition((last) => last + 1)
  return <UnseenField key={edition} {...props} renew={renew} />
}

/**
 * A scanner's Enter comes in the same frame as its last key, and Android ignores an order to empty a field whose last
 * key is not drawn yet. So the field keeps its text, and a code is what was added to it.
 */
function UnseenField({ onScan, renew }: HardwareScansProps & { renew: () => void }) {
  const field = useRef<TextInput>(null)
  const heard = useRef('')
  useEffect(() => {
    const timer = setInterval(
      () => TextInput.State.currentlyFocusedInput() || field.current?.focus(),
      FOCUS_CHECK_MS,
    )
    return () => clearInterval(timer)
  }, [])

  return (
    <TextInput
      ref={field}
      caretHidden
      contextMenuHidden
      showSoftInputOnFocus={false}
      submitBehavior="submit"
      autoCapitalize="none"
      autoComplete="off"
      autoCorrect={false}
      importantForAccessibility="no"
      style={styles.unseen}
      testID="hardware-scans"
      onBlur={renew}
      // Somebody at a keyboard has erased a part, or moved the caret.
      onChangeText={(text) => text.startsWith(heard.current) || renew()}
      onSubmitEditing={({ nativeEvent: { text } }) => {
        const code = text.startsWith(heard.current) ? text.slice(heard.current.length).trim() : ''
        heard.current = text
        if (code) onScan(code)
      }}
    />
  )
}

const styles = StyleSheet.create({ unseen: { position: 'absolute', width: 1, height: 1, opacity: 0 } })
