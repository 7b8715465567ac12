import Ionicons from '@expo/vector-icons/Ionicons'
import { StyleSheet, View } from 'react-native'

import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { usePalette } from '@/hooks/theme/usePalette'
import { usePaymentModalLayout } from '@/hooks/layout/usePaymentModalLayout'

/** The biggest target of the picker: most sales are paid with cash. */
export function CashRow({ onPress }: { onPress: () => void }) {
  const { primary, onPrimary, text, borderColor } = usePalette()
  const { listRowPaddingHorizontal: paddingHorizontal } = usePaymentModalLayout()
  return (
    <PressableOpacity
      variant="active"
      accessibilityLabel="Cash"
      onPress={onPress}
      style={[styles.row, { paddingHorizontal, borderColor, backgroundColor: `${primary}14` }]}
    >
      <View style={[styles.tile, { backgroundColor: primary }]}>
        <Ionicons name="cash-outline" size={28} color={onPrimary} />
      </View>
      <ThemedText style={styles.title}>Cash</ThemedText>
      <Ionicons name="chevron-forward" size={24} color={text} />
    </PressableOpacity>
  )
}

const styles = StyleSheet.create({
  row: {
    minHeight: 96,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 16,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  tile: {
    width: 56,
    height: 56,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 16,
    borderCurve: 'continuous',
  },
  title: { flex: 1, fontSize: 22, fontFamily: Fonts.bold },
})
