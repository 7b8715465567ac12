import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import Ionicons from '@expo/vector-icons/Ionicons'

import { AnimatedInput } from '@/components/ui/AnimatedInput'
import type { GlyphName } from '@/components/ui/glyph'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { usePalette } from '@/hooks/theme/usePalette'

import { EditorCard } from './EditorCard'
import { readTypedNumber } from '@/utils/typed-number'

interface QuantityCardProps {
  quantity: number
  /** False when refused. 0 takes the line away. */
  onChange: (quantity: number) => boolean
}

/** 1.1 less 1 is 0.1, not 0.10000000000000009. */
const settled = (quantity: number) => Math.round(quantity * 1e6) / 1e6

export function QuantityCard({ quantity, onChange }: QuantityCardProps) {
  const [typed, setTyped] = useState(String(quantity))

  const step = (by: number) => {
    const next = Math.max(0, settled(quantity + by))
    if (onChange(next)) setTyped(String(next))
  }
  const handleQuantityChange = (entry: string) => {
    setTyped(entry)
    const entered = readTypedNumber(entry)
    // "0.0" may become 0.05: whether it takes the line away shows when the field is left.
    if (entered && !onChange(entered)) setTyped(String(quantity))
  }
  const handleBlur = () => {
    const isZero = readTypedNumber(typed) === 0 && !/^0+$/.test(typed)
    if (isZero && !onChange(0)) setTyped(String(quantity))
  }

  return (
    <EditorCard title="Quantity" hint="Type or use − / +">
      <View style={styles.row}>
        <StepButton icon="remove" label="Decrease quantity" isOff={quantity <= 0} onPress={() => step(-1)} />
        <AnimatedInput
          accessibilityLabel="Quantity"
          keyboardType="decimal-pad"
          selectTextOnFocus
          value={typed}
          onChangeText={handleQuantityChange}
          onBlur={handleBlur}
          borderRadius={12}
          containerStyle={styles.field}
          inputStyle={styles.input}
        />
        <StepButton icon="add" label="Increase quantity" onPress={() => step(1)} />
      </View>
    </EditorCard>
  )
}

interface StepButtonProps {
  icon: GlyphName
  label: string
  isOff?: boolean
  onPress: () => void
}

function StepButton({ icon, label, isOff = false, onPress }: StepButtonProps) {
  const { button, text } = usePalette()
  return (
    <PressableOpacity
      accessibilityLabel={label}
      disabled={isOff}
      onPress={onPress}
      style={[styles.step, { backgroundColor: button }, isOff && styles.off]}
    >
      <Ionicons name={icon} size={26} color={text} />
    </PressableOpacity>
  )
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', gap: 12 },
  step: { width: 64, alignItems: 'center', justifyContent: 'center', borderRadius: 12 },
  off: { opacity: 0.5 },
  field: { flex: 1, marginBottom: 0 },
  input: { fontSize: 22, textAlign: 'center' },
})
