/*
 * Gathers codes for one target from several sources and passes each to `onCode`. While it listens,
 * an invisible text input holds the focus and receives what a scanner types. Submitting, losing
 * the focus or pressing Cancel ends the listening for as long as this component stays mounted, and
 * a visible search field takes over.
 */
import { useRef, useState } from 'react'
import { StyleSheet, TextInput } from 'react-native'

import { useBarcodeScans } from '@/components/item-editor/barcode-scans'
import { Button } from '@/components/ui/Button'
import { TextField } from '@/components/ui/form/TextField'
import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { useTimeout } from '@/hooks/useTimeout'

/** A sheet that is still opening would take the focus back. */
const FOCUS_AFTER_MS = 100
const LINE_ENDS = /[\r\n]/g
/**
 * It has no `g` flag, so `test` keeps no position between calls.
 */
const GTIN = /^\d{8,14}$/

/** Takes codes from a scanner that types, from the camera's route and, once listening has stopped, by hand. */
export function CodeSources({ target, onCode }: { target: string; onCode: (code: string) => void }) {
  const wedge = useRef<TextInput>(null)
  const [isListening, setListening] = useState(true)
  // The hooks stand above the early return because React needs them in the same order in each
  // render. Codes for `target` therefore arrive in both states.
  useBarcodeScans(target, onCode)
  useTimeout(() => wedge.current?.focus(), FOCUS_AFTER_MS)

  if (!isListening) {
    return (
      <>
        <TextField
          placeholder="Search"
          autoCorrect={false}
          prefix={<Icon name="search" tone="muted" />}
          onChangeText={(text) => GTIN.test(text.trim()) && onCode(text)}
        />
        <Column padding="lg" style={styles.centered}>
          <Icon name="barcode-outline" size={72} tone="muted" />
          <Label tone="muted" center>
            Scan a bar code or begin searching for an item by name or GTIN.
          </Label>
        </Column>
      </>
    )
  }

  return (
    <Column padding="xl" gap="xl" style={styles.centered}>
      {/* It has no `value`: a scanner types faster than a controlled field follows. */}
      <TextInput
        ref={wedge}
        accessibilityLabel="Scanner input"
        style={styles.hidden}
        autoCapitalize="none"
        autoCorrect={false}
        returnKeyType="done"
        showSoftInputOnFocus={false}
        onChangeText={(text) => {
          // A line end marks a finished code: "12345678\n" gives "12345678". Without one the text
          // is unchanged by the replacement, and more characters are awaited. The input is cleared
          // afterwards, or the next code would be appended to this one.
          const code = text.replace(LINE_ENDS, '')
          if (code === text) return
          onCode(code)
          wedge.current?.clear()
        }}
        onSubmitEditing={({ nativeEvent }) => {
          // The text comes from the event because no state holds it.
          onCode(nativeEvent.text)
          setListening(false)
        }}
        onBlur={() => setListening(false)}
      />
      <Row gap="sm">
        <Icon name="ellipse" size={12} tone="success" />
        <Label kind="strong">Ready for external scanner input...</Label>
      </Row>
      <Button compact variant="secondary" label="Cancel" onPress={() => setListening(false)} />
    </Column>
  )
}

/**
 * The input stays in the layout at one transparent pixel, because it has to be mounted to hold the
 * focus.
 */
const styles = StyleSheet.create({
  centered: { alignItems: 'center' },
  hidden: { position: 'absolute', width: 1, height: 1, padding: 0, opacity: 0 },
})
