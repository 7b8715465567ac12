import { StyleSheet, View } from 'react-native'

interface PinDotsProps {
  entered: number
  length: number
  color: string
}

export function PinDots({ entered, length, color }: PinDotsProps) {
  return (
    <View
      accessible
      role="img"
      aria-live="polite"
      aria-label={`${entered} of ${length} digits entered`}
      style={styles.dots}
    >
      {Array.from({ length }, (_, index) => (
        <View
          key={index}
          style={[styles.dot, { borderColor: color }, index < entered && { backgroundColor: color }]}
        />
      ))}
    </View>
  )
}

const styles = StyleSheet.create({
  dots: { flexDirection: 'row', justifyContent: 'center', gap: 20 },
  dot: { width: 16, height: 16, borderRadius: 8, borderWidth: 1.5 },
})
