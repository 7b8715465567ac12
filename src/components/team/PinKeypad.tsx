import Ionicons from '@expo/vector-icons/Ionicons'
import type { ReactNode } from 'react'
import { Pressable, StyleSheet, View } from 'react-native'

import { useMeantPress } from '@/components/ui/meant-press'
import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { usePalette } from '@/hooks/theme/usePalette'

interface PinKeypadProps {
  onDigit: (digit: string) => void
  onDelete: () => void
}

const GAP = 12
const rows = ['123', '456', '789']

export function PinKeypad({ onDigit, onDelete }: PinKeypadProps) {
  const { text } = usePalette()
  const digitKey = (digit: string, width?: number) => (
    <Key key={digit} label={digit} width={width} onPress={() => onDigit(digit)}>
      <ThemedText style={styles.digit}>{digit}</ThemedText>
    </Key>
  )

  return (
    <View style={styles.pad}>
      {rows.map((row) => (
        <View key={row} style={styles.row}>
          {[...row].map((digit) => digitKey(digit))}
        </View>
      ))}
      <View style={styles.row}>
        {digitKey('0', 2)}
        <Key label="Delete" onPress={onDelete}>
          <Ionicons name="backspace-outline" size={28} color={text} />
        </Key>
      </View>
    </View>
  )
}

interface KeyProps {
  label: string
  /** In keys. */
  width?: number
  onPress: () => void
  children: ReactNode
}

function Key({ label, width = 1, onPress, children }: KeyProps) {
  const { button, borderColor } = usePalette()
  const ifMeant = useMeantPress('repeatable')
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      onPress={(event) => ifMeant(event, onPress)}
      style={({ pressed }) => [
        styles.key,
        {
          flexGrow: width,
          flexBasis: (width - 1) * GAP, // the gaps that a wide key covers
          backgroundColor: pressed ? borderColor : button,
        },
      ]}
    >
      {children}
    </Pressable>
  )
}

const styles = StyleSheet.create({
  pad: { flex: 1, gap: GAP },
  row: { flex: 1, flexDirection: 'row', gap: GAP },
  key: { alignItems: 'center', justifyContent: 'center', borderRadius: 16 },
  digit: { fontSize: 28, fontFamily: Fonts.semiBold },
})
