import { StyleSheet, View } from 'react-native'

import { AnimatedInput } from '@/components/ui/AnimatedInput'
import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { usePalette } from '@/hooks/theme/usePalette'

import { PickerSection } from '@/components/ui/form/PickerSection'

interface ManualDiscountProps {
  text: string
  onChangeText: (text: string) => void
  most: number
  /** The amount now applied; 0 when there is none. */
  current: number
}

export function ManualDiscount({ text, onChangeText, most, current }: ManualDiscountProps) {
  const { modalMutedSurface } = usePalette()
  const formatMoney = useCurrencyFormatter()
  return (
    <PickerSection title="DISCOUNT AMOUNT" hint={`MAX ${formatMoney(most)}`}>
      <AnimatedInput
        accessibilityLabel="Discount amount"
        placeholder="0.00"
        keyboardType="decimal-pad"
        value={text}
        onChangeText={onChangeText}
        borderRadius={12}
        containerStyle={styles.field}
        inputStyle={styles.input}
      />
      {current > 0 && (
        <View style={[styles.current, { backgroundColor: modalMutedSurface }]}>
          <ThemedText style={styles.currentText}>{`CURRENT: ${formatMoney(current)}`}</ThemedText>
        </View>
      )}
    </PickerSection>
  )
}

const styles = StyleSheet.create({
  field: { marginBottom: 0 },
  input: { fontSize: 24, textAlign: 'center' },
  current: { padding: 14, borderRadius: 12 },
  currentText: { fontSize: 14, fontFamily: Fonts.bold, textAlign: 'center' },
})
