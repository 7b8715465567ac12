import Ionicons from '@expo/vector-icons/Ionicons'
import { StyleSheet } from 'react-native'

import type { GlyphName } from '@/components/ui/glyph'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { usePalette } from '@/hooks/theme/usePalette'

interface HeaderButtonProps {
  icon: GlyphName
  label: string
  onPress: () => void
}

export function HeaderButton({ icon, label, onPress }: HeaderButtonProps) {
  const { text, button } = usePalette()
  return (
    <PressableOpacity
      accessibilityLabel={label}
      hitSlop={4}
      onPress={onPress}
      style={[styles.button, { backgroundColor: button }]}
    >
      <Ionicons name={icon} size={22} color={text} />
    </PressableOpacity>
  )
}

const styles = StyleSheet.create({
  button: { width: 40, height: 40, alignItems: 'center', justifyContent: 'center', borderRadius: 10 },
})
