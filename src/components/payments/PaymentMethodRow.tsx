import Ionicons from '@expo/vector-icons/Ionicons'
import { StyleSheet, Text, View } from 'react-native'

import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { usePalette } from '@/hooks/theme/usePalette'
import { usePaymentModalLayout } from '@/hooks/layout/usePaymentModalLayout'

import type { PaymentRow } from './payment-rows'

interface PaymentMethodRowProps {
  row: PaymentRow
  /** Also while the policy forbids the row: the cashier is then told why. */
  onPress: () => void
}

export function PaymentMethodRow({ row, onPress }: PaymentMethodRowProps) {
  const { title, subtitle, icon, isEnabled, isComingSoon, hasNoChevron } = row
  const { text, borderColor, modalMutedSurface } = usePalette()
  const { listRowTitleSize, listRowPaddingHorizontal: paddingHorizontal } = usePaymentModalLayout()
  return (
    <PressableOpacity
      variant="active"
      accessibilityLabel={[title, subtitle, isComingSoon && 'Coming Soon'].filter(Boolean).join(', ')}
      disabled={isComingSoon}
      onPress={onPress}
      style={[
        styles.row,
        { paddingHorizontal, borderColor },
        !isEnabled && { opacity: isComingSoon ? 0.6 : 0.55 },
      ]}
    >
      <View style={[styles.tile, { backgroundColor: modalMutedSurface }]}>
        <Ionicons name={icon} size={22} color={text} />
      </View>
      <View style={styles.texts}>
        <ThemedText style={[styles.title, { fontSize: listRowTitleSize }]}>{title}</ThemedText>
        {subtitle ? <ThemedText style={styles.subtitle}>{subtitle}</ThemedText> : null}
      </View>
      {isComingSoon && <Text style={styles.badge}>Coming Soon</Text>}
      {!isComingSoon && !hasNoChevron && <Ionicons name="chevron-forward" size={20} color={`${text}80`} />}
    </PressableOpacity>
  )
}

const styles = StyleSheet.create({
  row: {
    minHeight: 68,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 14,
    paddingVertical: 10,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  tile: {
    width: 44,
    height: 44,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 12,
    borderCurve: 'continuous',
  },
  texts: { flex: 1, gap: 2 },
  title: { fontFamily: Fonts.bold },
  subtitle: { fontSize: 13, lineHeight: 18, opacity: 0.65 },
  badge: {
    overflow: 'hidden',
    paddingHorizontal: 8,
    paddingVertical: 4,
    borderRadius: 6,
    fontSize: 11,
    fontFamily: Fonts.bold,
    letterSpacing: 0.4,
    textTransform: 'uppercase',
    color: '#000000',
    backgroundColor: '#FF9500',
  },
})
