import Ionicons from '@expo/vector-icons/Ionicons'

import { Button } from '@/components/ui/Button'
import type { GlyphName } from '@/components/ui/glyph'
import { ThemedText } from '@/components/ui/ThemedText'
import { BORDER_WIDTH, ICON_SIZE, MARGIN } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'

import { authStyles } from './auth-styles'

interface AuthButtonProps {
  icon: GlyphName
  text: string
  onPress: () => void
  disabled?: boolean
  loading?: boolean
}

/** One of several ways to sign up. */
export function AuthButton({ icon, text, ...rest }: AuthButtonProps) {
  const palette = usePalette()
  return (
    <Button
      accessibilityLabel={text}
      {...rest}
      bgColor={palette.background}
      borderColor={palette.borderColor}
      borderWidth={BORDER_WIDTH.sm}
      style={{ marginBottom: MARGIN.lg }}
    >
      <Ionicons name={icon} size={ICON_SIZE.sm} color={palette.text} style={{ marginRight: MARGIN.md }} />
      <ThemedText style={authStyles.buttonText}>{text}</ThemedText>
    </Button>
  )
}
