/*
 * Draws a pressable text link, with the text size from the auth layout and the colour from the
 * palette. Properties it does not use itself go on to the pressable.
 */
import { StyleSheet } from 'react-native'

import { PressableOpacity, type PressableOpacityProps } from '@/components/ui/PressableOpacity'
import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { TOUCH_SIZE } from '@/constants/layout'
import { useAuthLayout } from '@/hooks/layout/useAuthLayout'
import { usePalette } from '@/hooks/theme/usePalette'

interface TextLinkProps extends Omit<PressableOpacityProps, 'children'> {
  text: string
  isCentered?: boolean
}

export function TextLink({ text, isCentered, style, ...rest }: TextLinkProps) {
  const { bodyFontSize: fontSize } = useAuthLayout()
  const { mutedText, primaryText } = usePalette()
  // `disabled` stays in `rest`, so it both mutes the colour and reaches the pressable.
  const color = rest.disabled ? mutedText : primaryText
  // `rest` comes last, so a caller can replace the role or the variant; `style` is taken out
  // before and is merged with the minimum touch height.
  return (
    <PressableOpacity accessibilityRole="link" variant="active" style={[styles.link, style]} {...rest}>
      <ThemedText style={[styles.text, { fontSize, color }, isCentered && styles.centered]}>
        {text}
      </ThemedText>
    </PressableOpacity>
  )
}

const styles = StyleSheet.create({
  centered: { textAlign: 'center' },
  link: { minHeight: TOUCH_SIZE, justifyContent: 'center' },
  text: { fontFamily: Fonts.bold },
})
