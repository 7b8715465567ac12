import { useEffect, useRef } from 'react'
import { StyleSheet, TextInput } from 'react-native'

import { useIsTopmost } from '@/components/ui/layers'

export interface HardwareScansProps {
  onScan: (code: string) => void
}

/** Nothing tells when another field gives up the focus or goes away with it. */
const FOCUS_CHECK_MS = 200

/**
 * Hears a scanner while no field is being typed in and no modal lies above. Android gives its keys to a focused text
 * field only, and Enter to whatever button has the focus: so an unseen field holds it.
 */
export function HardwareScans(props: HardwareScansProps) {
  return useIsTopmost() ? <UnseenField {...props} /> : null
}

function UnseenField({ onScan }: HardwareScansProps) {
  const field = useRef<TextInput>(null)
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
      onSubmitEditing={({ nativeEvent }) => {
        field.current?.clear()
        onScan(nativeEvent.text.trim())
      }}
    />
  )
}

const styles = StyleSheet.create({ unseen: { position: 'absolute', width: 1, height: 1, opacity: 0 } })
