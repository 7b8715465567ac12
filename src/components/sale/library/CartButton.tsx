import { StyleSheet, Text, View } from 'react-native'

import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { Fonts } from '@/constants/Fonts'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { usePalette } from '@/hooks/theme/usePalette'
import { usePOSCart } from '@/hooks/usePOSCart'
import { numberFormat } from '@/utils/number-format'

import { UnfinishedSale } from '../cart/UnfinishedSale'
import { useCartDue } from '../cart/useCartDue'

export const CART_BUTTON_HEIGHT = 52

/** The way to the cart on a phone. It names the ticket that the cart holds: what is tapped next goes there. */
export function CartButton({ onPress }: { onPress: () => void }) {
  const { primary, onPrimary } = usePalette()
  const formatMoney = useCurrencyFormatter()
  const { paid, due } = useCartDue()
  const ticketName = usePOSCart((cart) => cart.currentTicketName)
  const count = usePOSCart((cart) => cart.items.reduce((sum, line) => sum + line.quantity, 0))
  if (count === 0)
    return (
      <View style={styles.room}>
        <UnfinishedSale />
      </View>
    )

  return (
    <PressableOpacity
      variant="active"
      onPress={onPress}
      style={[styles.room, styles.button, { backgroundColor: primary }]}
    >
      <Text numberOfLines={1} style={[styles.label, styles.figures, { color: onPrimary }]}>
        {`${numberFormat().format(count)} ${count === 1 ? 'item' : 'items'} • ${formatMoney(due)}${paid > 0 ? ' due' : ''}`}
      </Text>
      {ticketName && (
        <Text numberOfLines={1} style={[styles.label, styles.ticket, { color: onPrimary }]}>
          {`• ${ticketName}`}
        </Text>
      )}
    </PressableOpacity>
  )
}

const styles = StyleSheet.create({
  // This room is free even without a button, which would otherwise come up over an item being tapped.
  room: { minHeight: CART_BUTTON_HEIGHT },
  button: {
    flexDirection: 'row',
    gap: 4,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 16,
  },
  label: { fontSize: 16, fontFamily: Fonts.bold, fontVariant: ['tabular-nums'] },
  // The name gives way to them.
  figures: { flexShrink: 0 },
  ticket: { flexShrink: 1 },
})
