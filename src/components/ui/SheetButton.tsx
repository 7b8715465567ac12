import { StyleSheet, Text } from 'react-native'

import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { Fonts } from '@/constants/Fonts'
import { usePalette } from '@/hooks/theme/usePalette'

interface SheetButtonProps {
  label: string
  /** What is read out, where the label alone does not say enough. */
  accessibilityLabel?: string
  onPress: () => void
  disabled?: boolean
  /** "foot" fills the width under a sheet, "header" stands beside its title. */
  place: 'foot' | 'header'
  isDestructive?: boolean
}

export function SheetButton({
  label,
  accessibilityLabel,
  onPress,
  disabled,
  place,
  isDestructive = false,
}: SheetButtonProps) {
  const { primary, error } = usePalette()
  return (
    <PressableOpacity
      variant="active"
      accessibilityLabel={accessibilityLabel}
      disabled={disabled}
      onPress={onPress}
      style={[
        styles[place],
        { backgroundColor: isDestructive ? `${error}18` : primary },
        disabled && styles.disabled,
      ]}
    >
      <Text
        numberOfLines={1}
        style={[styles.label, place === 'foot' && styles.footLabel, isDestructive && { color: error }]}
      >
        {label}
      </Text>
    </PressableOpacity>
  )
}

const styles = StyleSheet.create({
  foot: {
    height: 52,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 16,
    borderRadius: 12,
    borderCurve: 'continuous',
  },
  header: {
    minWidth: 68,
    height: 40,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 12,
    borderRadius: 10,
    borderCurve: 'continuous',
  },
  disabled: { opacity: 0.45 },
  label: { fontSize: 14, fontFamily: Fonts.bold, color: '#ffffff', fontVariant: ['tabular-nums'] },
  footLabel: { fontSize: 17 },
})
