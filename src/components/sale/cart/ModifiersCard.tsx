import { StyleSheet, View } from 'react-native'

import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import type { CartLine } from '@/types/cart'

import { CardText, EditorCard } from './EditorCard'
import { modifierLabel } from './line-texts'

export function ModifiersCard({ line, onEdit }: { line: CartLine; onEdit: () => void }) {
  const formatMoney = useCurrencyFormatter()
  const { modifiers = [], modifiersTotal = 0 } = line
  return (
    <EditorCard
      title="Modifiers"
      hint={modifiersTotal > 0 ? `+${formatMoney(modifiersTotal)}` : undefined}
      action={{ label: 'Edit', onPress: onEdit }}
    >
      {modifiers.length === 0 && <CardText>No modifiers selected</CardText>}
      {modifiers.map((modifier) => (
        <View key={modifier.option_id} style={styles.row}>
          <ThemedText style={styles.name}>{modifierLabel(modifier)}</ThemedText>
          {modifier.price ? (
            <ThemedText style={styles.price}>{formatMoney(modifier.price)}</ThemedText>
          ) : null}
        </View>
      ))}
    </EditorCard>
  )
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', gap: 12 },
  name: { flex: 1, fontSize: 15, lineHeight: 20 },
  price: { fontSize: 15, lineHeight: 20, fontFamily: Fonts.bold, fontVariant: ['tabular-nums'] },
})
