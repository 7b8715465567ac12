import { StyleSheet, View } from 'react-native'

import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { RADIUS, SPACE, TOUCH_SIZE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'

import type { Choice } from './choice'

interface SegmentsProps<Value> {
  choices: readonly Choice<Value>[]
  value: Value
  onChange: (value: Value) => void
}

/** Two to four side by side, of which one is chosen. */
export function Segments<Value>({ choices, value, onChange }: SegmentsProps<Value>) {
  const { primary, modalMutedSurface } = usePalette()
  return (
    <View role="tablist" style={[styles.track, { backgroundColor: modalMutedSurface }]}>
      {choices.map((choice) => {
        const isChosen = choice.value === value
        return (
          <PressableOpacity
            key={choice.label}
            accessibilityRole="tab"
            accessibilityLabel={choice.label}
            aria-selected={isChosen}
            onPress={() => onChange(choice.value)}
            style={[styles.segment, isChosen && { backgroundColor: primary }]}
          >
            {choice.icon && <Icon name={choice.icon} tone={isChosen ? 'onPrimary' : 'plain'} />}
            <Label kind="strong" center style={styles.label} tone={isChosen ? 'onPrimary' : 'plain'}>
              {choice.label}
            </Label>
          </PressableOpacity>
        )
      })}
    </View>
  )
}

const styles = StyleSheet.create({
  track: { flexDirection: 'row', gap: SPACE.xs, padding: SPACE.xs, borderRadius: RADIUS.md },
  segment: {
    flex: 1,
    flexDirection: 'row',
    flexWrap: 'wrap',
    columnGap: SPACE.xs,
    alignContent: 'center',
    minHeight: TOUCH_SIZE,
    alignItems: 'center',
    justifyContent: 'center',
    padding: SPACE.xs,
    borderRadius: RADIUS.sm,
  },
  label: { flexShrink: 1 },
})
