import Search from 'lucide-react-native/icons/search'
import X from 'lucide-react-native/icons/x'
import { useEffect, useRef, useState } from 'react'
import { Keyboard, StyleSheet, TextInput, View } from 'react-native'

import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { BRAND_ACCENT } from '@/constants/Colors'
import { Fonts } from '@/constants/Fonts'
import { usePalette } from '@/hooks/theme/usePalette'
import { validateBarcode } from '@/services/domain/pos-service/barcodes'

interface SearchFieldProps {
  text: string
  onChangeText: (text: string) => void
  onBarcode: (code: string) => void
}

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
    const code = submitted.trim()
    // The focus stays for the next code.
    if (validateBarcode(code)) {
      onBarcode(code)
      onChangeText('')
    } else input.current?.blur()
  }

  return (
    <View
      style={[
        styles.field,
        { backgroundColor: palette.inputBackground, borderColor: palette.borderColor },
        isFocused && styles.focused,
      ]}
    >
      <Search size={18} color={isFocused ? BRAND_ACCENT : `${palette.text}80`} />
      <TextInput
        ref={input}
        value={text}
        onChangeText={onChangeText}
        onFocus={() => setFocused(true)}
        onBlur={() => setFocused(false)}
        onSubmitEditing={({ nativeEvent }) => submit(nativeEvent.text)}
        blurOnSubmit={false}
        placeholder="Search items..."
        placeholderTextColor={`${palette.text}80`}
        aria-label="Search items"
        returnKeyType="search"
        autoCapitalize="none"
        autoCorrect={false}
        style={[styles.input, { color: palette.text }]}
      />
      {text !== '' && (
        <PressableOpacity
          accessibilityLabel="Clear search text"
          hitSlop={12}
          onPress={() => {
            onChangeText('')
            input.current?.blur()
          }}
          style={[styles.clear, { backgroundColor: `${palette.text}22` }]}
        >
          <X size={13} color={palette.text} />
        </PressableOpacity>
      )}
    </View>
  )
}

const styles = StyleSheet.create({
  field: {
    height: 44,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    paddingHorizontal: 14,
    borderWidth: 1,
    borderRadius: 12,
    borderCurve: 'continuous',
  },
  // The padding makes up for the wider border: nothing moves.
  focused: { borderWidth: 1.5, borderColor: BRAND_ACCENT, paddingHorizontal: 13.5 },
  input: {
    flex: 1,
    alignSelf: 'stretch',
    padding: 0,
    fontSize: 16,
    fontFamily: Fonts.regular,
    // React Native Web has no outline without a style.
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  clear: { width: 22, height: 22, alignItems: 'center', justifyContent: 'center', borderRadius: 11 },
})
