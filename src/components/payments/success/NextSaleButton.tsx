import { StyleSheet, Text } from 'react-native'

import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { Fonts } from '@/constants/Fonts'
import { usePalette } from '@/hooks/theme/usePalette'

interface NextSaleButtonProps {
  label: string
  onPress: () => void
}

/** Nearly every sale ends with it: a cashier finds it without looking. */
export function NextSaleButton({ label, onPress }: NextSaleButtonProps) {
  const { primary, onPrimary } = usePalette()
  return (
    <PressableOpacity
      variant="active"
      onPress={onPress}
      style={[styles.button, { backgroundColor: primary }]}
    >
      <Text numberOfLines={1} adjustsFontSizeToFit style={[styles.label, { color: onPrimary }]}>
        {label}
      </Text>
    </PressableOpacity>
  )
}

const styles = StyleSheet.create({
  button: {
    height: 136,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 16,
    borderRadius: 20,
    borderCurve: 'continuous',
  },
  label: { fontSize: 34, fontFamily: Fonts.bold },
})
