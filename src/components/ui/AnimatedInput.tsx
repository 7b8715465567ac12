import Ionicons from '@expo/vector-icons/Ionicons'
import { useState, type ReactElement, type Ref } from 'react'
import {
  Pressable,
  StyleSheet,
  TextInput,
  View,
  type StyleProp,
  type TextInputProps,
  type TextStyle,
  type ViewStyle,
} from 'react-native'
import Animated from 'react-native-reanimated'
import type { GlyphName } from '@/components/ui/glyph'
import { glide } from '@/components/ui/motion'
import { ThemedText } from '@/components/ui/ThemedText'
import { BRAND_ACCENT } from '@/constants/Colors'
import { Fonts } from '@/constants/Fonts'
import { BORDER_RADIUS } from '@/constants/layout'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { usePalette } from '@/hooks/theme/usePalette'

const PHONE = { fontSize: 14, minHeight: 54, labelTop: 15, floatedLabel: 11, top: 20, multilineTop: [12, 24] }
const TABLET = {
  fontSize: 16,
  minHeight: 64,
  labelTop: 18,
  floatedLabel: 12,
  top: 24,
  multilineTop: [16, 28],
}

/** What the glyphs in use do, for those who cannot see them. */
const GLYPH_LABELS: Partial<Record<GlyphName, string>> = {
  eye: 'Show password',
  'eye-off': 'Hide password',
  'lock-closed-outline': 'Show password',
  'lock-open-outline': 'Hide password',
  'barcode-outline': 'Scan barcode',
  'calendar-outline': 'Pick a date',
  'flash-outline': 'Fill in from barcode',
}

export interface AnimatedInputProps extends Omit<TextInputProps, 'style'> {
  label?: string
  required?: boolean
  error?: string
  leftIcon?: ReactElement
  /** A glyph's name, or an element that handles its own presses. */
  rightIcon?: GlyphName | ReactElement
  onRightIconPress?: () => void
  borderRadius?: number
  /** The wrapper around field and error. */
  containerStyle?: StyleProp<ViewStyle>
  /** The bordered field. */
  fieldStyle?: StyleProp<ViewStyle>
  inputStyle?: StyleProp<TextStyle>
  ref?: Ref<TextInput>
}

/** A text field whose label rests inside it and floats to its top edge on focus or input. */
export function AnimatedInput({
  label,
  required = false,
  value,
  error,
  leftIcon,
  rightIcon,
  onRightIconPress,
  borderRadius = BORDER_RADIUS.md,
  containerStyle,
  fieldStyle,
  inputStyle,
  multiline = false,
  placeholderTextColor,
  onFocus,
  onBlur,
  ...rest
}: AnimatedInputProps) {
  const palette = usePalette()
  const size = useIsTablet() ? TABLET : PHONE
  const [focused, setFocused] = useState(false)

  const floats = Boolean(label) && (focused || Boolean(value))
  const accent = palette.primaryText
  const paddingTop = multiline ? size.multilineTop[Number(floats)] : floats ? size.top : 0

  return (
    <View style={[styles.wrapper, containerStyle]}>
      <View
        style={[
          styles.field,
          {
            minHeight: multiline ? undefined : size.minHeight,
            // A taller field keeps the corners of a single line: rounder ones would cut into the label.
            borderRadius: multiline ? Math.min(borderRadius, size.minHeight / 2) : borderRadius,
            borderColor: error ? palette.error : focused ? BRAND_ACCENT : palette.borderColor,
            backgroundColor: palette.backgroundSecondary,
          },
          fieldStyle,
        ]}
      >
        {leftIcon && <View style={styles.leftIcon}>{leftIcon}</View>}
        <TextInput
          accessibilityLabel={label ?? rest.placeholder}
          {...rest}
          value={value}
          multiline={multiline}
          cursorColor={BRAND_ACCENT}
          selectionColor={`${BRAND_ACCENT}40`}
          // A label takes the placeholder's place.
          placeholderTextColor={placeholderTextColor ?? (label ? 'transparent' : palette.mutedText)}
          onFocus={(event) => {
            setFocused(true)
            onFocus?.(event)
          }}
          onBlur={(event) => {
            setFocused(false)
            onBlur?.(event)
          }}
          style={[
            styles.input,
            {
              color: palette.text,
              fontSize: size.fontSize,
              textAlignVertical: multiline ? 'top' : 'center',
              paddingTop,
              paddingBottom: floats ? 6 : 0,
              paddingRight: rightIcon ? 44 : 14,
            },
            inputStyle,
          ]}
        />
        {label ? (
          <Animated.Text
            style={[
              styles.label,
              glide(['top', 'fontSize'], 180),
              {
                top: floats ? 6 : size.labelTop,
                fontSize: floats ? size.floatedLabel : size.fontSize,
                color: error ? palette.danger : focused ? accent : palette.mutedText,
              },
            ]}
          >
            {required ? `${label} *` : label}
          </Animated.Text>
        ) : null}
        {typeof rightIcon === 'string' ? (
          <Pressable
            accessibilityRole="button"
            accessibilityLabel={GLYPH_LABELS[rightIcon] ?? rightIcon}
            disabled={!onRightIconPress}
            hitSlop={{ left: 8, right: 12 }}
            onPress={onRightIconPress}
            style={({ pressed }) => [styles.rightIcon, pressed && styles.pressed]}
          >
            <Ionicons name={rightIcon} size={18} color={focused ? accent : palette.mutedText} />
          </Pressable>
        ) : (
          rightIcon && <View style={styles.rightIcon}>{rightIcon}</View>
        )}
      </View>
      {error ? (
        <ThemedText aria-live="polite" style={[styles.error, { color: palette.danger }]}>
          {error}
        </ThemedText>
      ) : null}
    </View>
  )
}

const styles = StyleSheet.create({
  wrapper: { marginBottom: 14 },
  field: { flexDirection: 'row', borderWidth: 1, overflow: 'hidden' },
  input: {
    flex: 1,
    minWidth: 0,
    paddingLeft: 14,
    fontFamily: Fonts.semiBold,
    // No frame of the browser's own: the border shows the focus.
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  label: {
    position: 'absolute',
    left: 14,
    fontFamily: Fonts.bold,
    pointerEvents: 'none',
  },
  leftIcon: { justifyContent: 'center', paddingLeft: 14 },
  rightIcon: {
    position: 'absolute',
    right: 12,
    top: 0,
    bottom: 0,
    width: 28,
    alignItems: 'center',
    justifyContent: 'center',
  },
  pressed: { opacity: 0.7 },
  error: { marginTop: 4, marginLeft: 4, fontSize: 12 },
})
