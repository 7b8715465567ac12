import { StyleSheet, Text } from 'react-native'

import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { Fonts } from '@/constants/Fonts'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { usePalette } from '@/hooks/theme/usePalette'
import { usePOSCart } from '@/hooks/usePOSCart'
import type { PaymentContext } from '@/types/cart'

import { useCharge } from './useCharge'

interface ChargeButtonProps {
  discountId?: string
  onCharge: (payment: PaymentContext) => void
}

export function ChargeButton({ discountId, onCharge }: ChargeButtonProps) {
  const { primary } = usePalette()
  const formatMoney = useCurrencyFormatter()
  const total = usePOSCart((cart) => cart.total)
  const { isRefused, handleChargePress } = useCharge(discountId, onCharge)
  return (
    <PressableOpacity
      variant="active"
      disabled={isRefused}
      onPress={handleChargePress}
      style={[styles.button, { backgroundColor: primary }, isRefused && styles.refused]}
    >
      <Text numberOfLines={1} adjustsFontSizeToFit style={styles.label}>
        {`Charge ${formatMoney(total)}`}
      </Text>
    </PressableOpacity>
  )
}

const styles = StyleSheet.create({
  button: {
    flex: 1,
    height: 56,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 16,
    borderRadius: 12,
    borderCurve: 'continuous',
  },
  refused: { opacity: 0.45 },
  label: { fontSize: 18, fontFamily: Fonts.bold, color: '#ffffff', fontVariant: ['tabular-nums'] },
})
