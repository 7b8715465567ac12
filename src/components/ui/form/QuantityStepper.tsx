import Ionicons from '@expo/vector-icons/Ionicons'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'

import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { Fonts } from '@/constants/Fonts'
import { usePalette } from '@/hooks/theme/usePalette'
import { parseAmount } from '@/utils/amount'

import { PickerSection } from './PickerSection'
import { useScannedField } from './ScanTarget'
import { TextInput } from './TextInput'

interface QuantityStepperProps {
  quantity: number
  /** `next` makes the new quantity of the old one, before any limit. A typed number may be negative, never 0. */
  onChange: (next: (previous: number) => number) => void
}

const readWhole = (typed: string) => Math.trunc(parseAmount(typed) ?? parseInt(typed, 10)) || 1

export function QuantityStepper({ quantity, onChange }: QuantityStepperProps) {
  const { text, borderColor, inputBackground } = usePalette()
  const [typed, setTyped] = useState<string | null>(null)
  /** The field shows "" or "1." as typed, while the quantity is 1. With a 1 in it, the next key 5 would make 15. */
  const isAsTyped = typed !== null && Math.max(1, readWhole(typed)) === quantity
  const value = isAsTyped ? typed : String(quantity)
  const isWhole = Number.isInteger(parseAmount(value) ?? 0)
  const scanned = useScannedField({
    value,
    onChangeText(entry) {
      setTyped(entry)
      onChange(() => readWhole(entry))
    },
  })
  const button = (icon: 'add' | 'remove', label: string, by: number) => (
    <PressableOpacity
      accessibilityLabel={label}
      onPress={() => {
        setTyped(null)
        onChange((previous) => previous + by)
      }}
      style={[styles.button, { borderColor }]}
    >
      <Ionicons name={icon} size={24} color={text} />
    </PressableOpacity>
  )

  return (
    <PickerSection title="QUANTITY" hint={isWhole ? undefined : 'Whole numbers only'}>
      <View style={styles.stepper}>
        {button('remove', 'Decrease quantity', -1)}
        <TextInput
          accessibilityLabel="Quantity"
          keyboardType="decimal-pad"
          selectTextOnFocus
          value={value}
          {...scanned}
          onBlur={() => setTyped(null)}
          style={[styles.field, { color: text, borderColor, backgroundColor: inputBackground }]}
        />
        {button('add', 'Increase quantity', 1)}
      </View>
    </PickerSection>
  )
}

const styles = StyleSheet.create({
  stepper: { flexDirection: 'row', gap: 12 },
  button: {
    width: 64,
    height: 56,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1.5,
    borderRadius: 12,
    borderCurve: 'continuous',
  },
  field: {
    flex: 1,
    minWidth: 0,
    height: 56,
    borderWidth: 1.5,
    borderRadius: 12,
    fontSize: 20,
    fontFamily: Fonts.bold,
    textAlign: 'center',
  },
})
