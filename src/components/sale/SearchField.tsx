import Ionicons from '@expo/vector-icons/Ionicons'
import { useEffect, useRef, useState } from 'react'
import { Keyboard, StyleSheet, TextInput, View } from 'react-native'

import { ScanButton } from '@/components/item-editor/ScanButton'
import { IconButton } from '@/components/ui/IconButton'
import { BRAND_ACCENT } from '@/constants/Colors'
import { Fonts } from '@/constants/Fonts'
import { usePalette } from '@/hooks/theme/usePalette'
import { validateBarcode } from '@/services/domain/pos-service/barcodes'

/** Scans with the camera are sent to the sale under this name. */
export const CAMERA_TARGET = 'library-scan'

interface SearchFieldProps {
  text: string
  onChangeText: (text: string) => void
  onBarcode: (code: string) => void
}

/** A scan lands behind whatever the last search has left in the field. */
const CODE_AT_THE_END = /[A-Z\d]{8,}$/

/** Finds items by what is typed. A scanner types into it too, and ends each code with Enter. */
export function SearchField({ text, onChangeText, onBarcode }: SearchFieldProps) {
  const palette = usePalette()
  const input = useRef<TextInput>(null)
  const [isFocused, setFocused] = useState(false)

  useEffect(() => {
    const hidden = Keyboard.addListener('keyboardDidHide', () => input.current?.blur())
    return () => hidden.remove()
  }, [])

  const submit = (submitted: string) => {
    const code = validateBarcode(submitted) ? submitted.trim() : CODE_AT_THE_END.exec(submitted)?.[0]
    // The focus stays for the next code.
    if (code) onBarcode(code)
    else input.current?.blur()
  }

  return (
    <View
      style={[
        styles.field,
        { backgroundColor: palette.inputBackground, borderColor: palette.borderColor },
        isFocused && styles.focused,
      ]}
    >
      <Ionicons
        aria-hidden
        name="search-outline"
        size={18}
        color={isFocused ? BRAND_ACCENT : palette.mutedText}
      />
      <TextInput
        ref={input}
        value={text}
        onChangeText={onChangeText}
        onFocus={() => setFocused(true)}
        onBlur={() => setFocused(false)}
        onSubmitEditing={({ nativeEvent }) => submit(nativeEvent.text)}
        blurOnSubmit={false}
        placeholder="Search items..."
        placeholderTextColor={palette.mutedText}
        aria-label="Search items"
        returnKeyType="search"
        autoCapitalize="none"
        autoCorrect={false}
        style={[styles.input, { color: palette.text }]}
      />
      {text !== '' && (
        <IconButton
          bare
          icon="close-circle"
          tone="muted"
          label="Clear search text"
          onPress={() => {
            onChangeText('')
            input.current?.blur()
          }}
        />
      )}
      <ScanButton target={CAMERA_TARGET} />
    </View>
  )
}

const styles = StyleSheet.create({
  field: {
    height: 44,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    paddingLeft: 14,
    borderWidth: 1,
    borderRadius: 12,
    borderCurve: 'continuous',
  },
  // The padding makes up for the wider border: nothing moves.
  focused: { borderWidth: 1.5, borderColor: BRAND_ACCENT, paddingLeft: 13.5 },
  input: {
    flex: 1,
    minWidth: 0,
    alignSelf: 'stretch',
    padding: 0,
    fontSize: 16,
    fontFamily: Fonts.regular,
    // React Native Web has no outline without a style.
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
})
