/*
 * Draws the round button of the signed-out forms on top of the shared Button. Sizes come from the
 * auth layout unless the caller sets them, and colours from the look: white on the brand accent
 * when filled, the palette's text colour on a transparent, bordered ground when outlined. Loading
 * swaps the text for a spinner with the busy text.
 */
import { StyleSheet, type StyleProp, type ViewStyle } from 'react-native'

import { Button } from '@/components/ui/Button'
import { RotatingLoader } from '@/components/ui/RotatingLoader'
import { ThemedText } from '@/components/ui/ThemedText'
import { BRAND_ACCENT } from '@/constants/Colors'
import { Fonts } from '@/constants/Fonts'
import { RADIUS } from '@/constants/layout'
import { useAuthLayout } from '@/hooks/layout/useAuthLayout'
import { usePalette } from '@/hooks/theme/usePalette'

interface AuthActionProps {
  text: string
  /** Beside the spinner while it is loading. */
  busyText?: string
  onPress: () => unknown
  /** "outlined" for an alternative to the main button. */
  look?: 'filled' | 'outlined'
  disabled?: boolean
  loading?: boolean
  height?: number
  fontSize?: number
  /** The opacity while it cannot be pressed. */
  dimmed?: number
  style?: StyleProp<ViewStyle>
}

/** A button of the signed-out screens. */
export function AuthAction({
  text,
  busyText,
  onPress,
  look = 'filled',
  disabled = false,
  loading = false,
  height,
  fontSize,
  dimmed = 0.5,
  style,
}: AuthActionProps) {
  const palette = usePalette()
  const layout = useAuthLayout()
  // Loading blocks presses as well, so a second press cannot start the same work again.
  const isBlocked = disabled || loading
  const color = look === 'filled' ? '#ffffff' : palette.text
  // Without a busyText this is undefined while loading: the spinner then stands alone, and the
  // accessibility label falls back to the normal text.
  const shownText = loading ? busyText : text
  return (
    <Button
      accessibilityLabel={shownText ?? text}
      aria-busy={loading}
      disabled={isBlocked}
      onPress={onPress}
      height={height ?? layout.buttonHeight}
      bgColor={look === 'filled' ? BRAND_ACCENT : 'transparent'}
      borderColor={palette.borderColor}
      borderWidth={look === 'filled' ? 0 : 1}
      style={[styles.button, isBlocked && { opacity: dimmed }, style]}
    >
      {loading && <RotatingLoader size={24} color={color} />}
      {shownText !== undefined && (
        <ThemedText style={[styles.text, { color, fontSize: fontSize ?? layout.buttonFontSize }]}>
          {shownText}
        </ThemedText>
      )}
    </Button>
  )
}

const styles = StyleSheet.create({
  button: { borderRadius: RADIUS.round },
  text: { fontFamily: Fonts.bold },
})
