import { StyleSheet, View } from 'react-native'

import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { usePalette } from '@/hooks/theme/usePalette'
import { usePOSCart } from '@/hooks/usePOSCart'

import { IconButton } from '@/components/ui/IconButton'

interface CartHeaderProps {
  /** Only where the cart covers the screen. */
  onClose?: () => void
  onActions?: () => void
}

export function CartHeader({ onClose, onActions }: CartHeaderProps) {
  const { borderColor } = usePalette()
  const ticketName = usePOSCart((cart) => cart.currentTicketName)
  const count = usePOSCart((cart) => cart.items.length)
  return (
    <View style={[styles.header, { borderColor }]}>
      {onClose && <IconButton icon="close" label="Close cart" onPress={onClose} />}
      <ThemedText accessibilityRole="header" style={styles.title}>
        {count > 0 ? `${ticketName || 'Current sale'} (${count})` : 'No sale'}
      </ThemedText>
      {count > 0 && onActions && (
        <IconButton icon="ellipsis-horizontal" label="Actions" onPress={onActions} />
      )}
    </View>
  )
}

const styles = StyleSheet.create({
  header: {
    minHeight: 60,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 16,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  title: { flex: 1, fontSize: 18, lineHeight: 24, fontFamily: Fonts.bold },
})
