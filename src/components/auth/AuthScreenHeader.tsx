/*
 * Draws the top row of an auth screen: a square button on the left and an optional element on the
 * right. Sizes and top padding come from useAuthLayout, colours from the palette. A screen reader
 * hears "Close" for the close icon and "Go back" for any other.
 */
import Ionicons from '@expo/vector-icons/Ionicons'
import type { ReactElement } from 'react'
import { StyleSheet, View } from 'react-native'

import type { GlyphName } from '@/components/ui/glyph'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { SPACE } from '@/constants/layout'
import { useAuthLayout } from '@/hooks/layout/useAuthLayout'
import { usePalette } from '@/hooks/theme/usePalette'

interface AuthScreenHeaderProps {
  onBack: () => void
  icon?: GlyphName
  right?: ReactElement
}

export function AuthScreenHeader({ onBack, icon = 'arrow-back', right }: AuthScreenHeaderProps) {
  const palette = usePalette()
  const { backButtonSize: size, headerPaddingTop: paddingTop } = useAuthLayout()
  // Shared by the button and by the empty view that stands in when right is not given, so the row
  // keeps equal weight on both sides.
  const square = { width: size, height: size }
  return (
    <View style={[styles.header, { paddingTop }]}>
      <PressableOpacity
        accessibilityLabel={icon === 'close' ? 'Close' : 'Go back'}
        onPress={onBack}
        style={[styles.back, square, { backgroundColor: palette.backgroundSecondary }]}
      >
        <Ionicons name={icon} size={20} color={palette.text} />
      </PressableOpacity>
      {right ?? <View style={square} />}
    </View>
  )
}

const styles = StyleSheet.create({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingHorizontal: SPACE.sm,
    paddingBottom: SPACE.sm,
  },
  back: { alignItems: 'center', justifyContent: 'center', borderRadius: 4 },
})
