import Ionicons from '@expo/vector-icons/Ionicons'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'

import { AnimatedInput } from '@/components/ui/AnimatedInput'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { usePalette } from '@/hooks/theme/usePalette'
import { grossAmountOf } from '@/services/domain/cart/cart-line'
import type { CartLine } from '@/types/cart'

import { EditorCard } from './EditorCard'
import { readTypedNumber } from '@/utils/typed-number'

interface PriceCardProps {
  line: CartLine
  unit: string
  onChange: (price: number) => void
}

export function PriceCard({ line, unit, onChange }: PriceCardProps) {
  const { borderColor, button, primary, text } = usePalette()
  const formatMoney = useCurrencyFormatter()
  const price = line.customPrice ?? line.price
  const [typed, setTyped] = useState(String(price))
  const [isEdited, setEdited] = useState(Boolean(line.customPrice))

  const handlePriceChange = (entry: string) => {
    setTyped(entry)
    const entered = entry === '' ? 0 : readTypedNumber(entry)
    if (entered === null) return
    setEdited(true)
    onChange(entered)
  }
  const handleResetPrice = () => {
    setTyped(String(line.price))
    setEdited(false)
    onChange(line.price)
  }

  return (
    <EditorCard title="Price" hint="Editable">
      <View style={styles.row}>
        <Figure label="Unit price" amount={`${formatMoney(price)}/${unit}`} />
        <Figure label="Line total" amount={formatMoney(grossAmountOf(line))} color={primary} />
      </View>
      <View style={styles.row}>
        <AnimatedInput
          accessibilityLabel="Unit price"
          placeholder="0.00"
          keyboardType="decimal-pad"
          selectTextOnFocus
          value={typed}
          onChangeText={handlePriceChange}
          borderRadius={12}
          containerStyle={styles.field}
          fieldStyle={{ borderColor: isEdited ? primary : borderColor }}
          inputStyle={styles.input}
        />
        {isEdited && (
          <PressableOpacity
            accessibilityLabel="Reset price"
            onPress={handleResetPrice}
            style={[styles.reset, { backgroundColor: button }]}
          >
            <Ionicons name="refresh" size={22} color={text} />
          </PressableOpacity>
        )}
      </View>
      {isEdited && (
        <ThemedText style={[styles.base, { color: `${text}99` }]}>
          {`Base price ${formatMoney(line.price)}/${unit}`}
        </ThemedText>
      )}
    </EditorCard>
  )
}

function Figure({ label, amount, color }: { label: string; amount: string; color?: string }) {
  const { text, modalMutedSurface } = usePalette()
  return (
    <View style={[styles.figure, { backgroundColor: modalMutedSurface }]}>
      <ThemedText style={[styles.label, { color: `${text}99` }]}>{label}</ThemedText>
      <ThemedText numberOfLines={1} adjustsFontSizeToFit style={[styles.amount, color ? { color } : null]}>
        {amount}
      </ThemedText>
    </View>
  )
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  // The longer text gets more of the row.
  figure: { flexGrow: 1, flexShrink: 1, gap: 4, padding: 10, borderRadius: 12 },
  label: { fontSize: 13, lineHeight: 18 },
  amount: { fontSize: 15, lineHeight: 20, fontFamily: Fonts.bold, fontVariant: ['tabular-nums'] },
  field: { flex: 1, marginBottom: 0 },
  input: { fontSize: 22, textAlign: 'center' },
  reset: { width: 54, height: 54, alignItems: 'center', justifyContent: 'center', borderRadius: 12 },
  base: { fontSize: 13, lineHeight: 18 },
})
