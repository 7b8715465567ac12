import { StyleSheet } from 'react-native'

import { PressableOpacity, type PressableOpacityProps } from '@/components/ui/PressableOpacity'
import { ThemedText } from '@/components/ui/ThemedText'
import { BRAND_ACCENT } from '@/constants/Colors'
import { Fonts } from '@/constants/Fonts'
import { useAuthLayout } from '@/hooks/layout/useAuthLayout'

interface TextLinkProps extends Omit<PressableOpacityProps, 'children'> {
  text: string
}

export function TextLink({ text, ...rest }: TextLinkProps) {
  const { bodyFontSize: fontSize } = useAuthLayout()
  return (
    <PressableOpacity accessibilityRole="link" hitSlop={12} variant="active" {...rest}>
      <ThemedText style={[styles.text, { fontSize }]}>{text}</ThemedText>
    </PressableOpacity>
  )
}

const styles = StyleSheet.create({ text: { fontFamily: Fonts.bold, color: BRAND_ACCENT } })
