import Ionicons from '@expo/vector-icons/Ionicons'
import { useState } from 'react'
import { StyleSheet, TextInput, View } from 'react-native'

import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { Fonts } from '@/constants/Fonts'
import { usePalette } from '@/hooks/theme/usePalette'

import { PickerSection } from './PickerSection'
import { useScannedField } from './ScanTarget'

interface QuantityStepperProps {
  quantity: number
  /** Given what the quantity becomes, before any limit. A typed number may be negative, never 0. */
  onChange: (next: (held: number) => number) => void
}

export function QuantityStepper({ quantity, onChange }: QuantityStepperProps) {
  const { text, borderColor, inputBackground } = usePalette()
  /** A 1 that came back by itself would make a 15 of the next key. */
  const [isEmptied, setEmptied] = useState(false)
  const value = isEmptied ? '' : String(quantity)
  const scanned = useScannedField({
    value,
    onChangeText(typed) {
      setEmptied(typed === '')
      onChange(() => parseInt(typed, 10) || 1)
    },
  })
  const button = (icon: 'add' | 'remove', label: string, by: number) => (
    <PressableOpacity
      accessibilityLabel={label}
      onPress={() => {
        setEmptied(false)
        onChange((held) => held + by)
      }}
      style={[styles.button, { borderColor }]}
    >
      <Ionicons name={icon} size={24} color={text} />
    </PressableOpacity>
  )

  return (
    <PickerSection title="QUANTITY">
      <View style={styles.stepper}>
        {button('remove', 'Decrease quantity', -1)}
        <TextInput
          accessibilityLabel="Quantity"
          keyboardType="number-pad"
          selectTextOnFocus
          value={value}
          {...scanned}
          onBlur={() => setEmptied(false)}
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
