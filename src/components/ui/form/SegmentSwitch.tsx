import { StyleSheet, Text, View } from 'react-native'

import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { Fonts } from '@/constants/Fonts'
import { usePalette } from '@/hooks/theme/usePalette'

interface SegmentSwitchProps<Key extends string> {
  /** The text of each. */
  segments: Record<Key, string>
  selected: Key
  onSelect: (key: Key) => void
}

export function SegmentSwitch<Key extends string>({ segments, selected, onSelect }: SegmentSwitchProps<Key>) {
  const { primary, text, modalMutedSurface } = usePalette()
  return (
    <View role="tablist" style={[styles.track, { backgroundColor: modalMutedSurface }]}>
      {(Object.keys(segments) as Key[]).map((key) => {
        const isSelected = key === selected
        return (
          <PressableOpacity
            key={key}
            accessibilityRole="tab"
            aria-selected={isSelected}
            onPress={() => onSelect(key)}
            style={[styles.segment, isSelected && { backgroundColor: primary }]}
          >
            <Text style={[styles.label, { color: isSelected ? '#ffffff' : text }]}>{segments[key]}</Text>
          </PressableOpacity>
        )
      })}
    </View>
  )
}

const styles = StyleSheet.create({
  track: { flexDirection: 'row', gap: 4, padding: 4, borderRadius: 12, borderCurve: 'continuous' },
  segment: {
    flex: 1,
    height: 44,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 9,
    borderCurve: 'continuous',
  },
  label: { fontSize: 14, fontFamily: Fonts.bold },
})
