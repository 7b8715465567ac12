import { ScrollView, StyleSheet } from 'react-native'

import { RADIUS, SPACE, TOUCH_SIZE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'

import type { Choice } from './form/choice'
import { Label } from './Label'
import { PressableOpacity } from './PressableOpacity'

interface ChipsProps<Value> {
  choices: readonly Choice<Value>[]
  value: Value | null | undefined
  onChange: (value: Value) => void
}

/** A line of filters or tabs that scrolls sideways, for more of them than `Segments` holds. */
export function Chips<Value>({ choices, value, onChange }: ChipsProps<Value>) {
  const { primary, modalMutedSurface } = usePalette()
  return (
    <ScrollView
      horizontal
      role="tablist"
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      style={styles.line}
      contentContainerStyle={styles.chips}
    >
      {choices.map((choice) => {
        const isChosen = choice.value === value
        return (
          <PressableOpacity
            key={String(choice.value)}
            accessibilityRole="tab"
            aria-selected={isChosen}
            onPress={() => onChange(choice.value)}
            style={[styles.chip, { backgroundColor: isChosen ? primary : modalMutedSurface }]}
          >
            <Label kind="strong" tone={isChosen ? 'onPrimary' : 'plain'} numberOfLines={1}>
              {choice.label}
            </Label>
          </PressableOpacity>
        )
      })}
    </ScrollView>
  )
}

const styles = StyleSheet.create({
  line: { flexGrow: 0, flexShrink: 0 },
  chips: { gap: SPACE.sm },
  chip: {
    height: TOUCH_SIZE,
    maxWidth: 240,
    justifyContent: 'center',
    paddingHorizontal: SPACE.lg,
    borderRadius: RADIUS.round,
  },
})
