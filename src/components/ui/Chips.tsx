import { useRef } from 'react'
import { type LayoutRectangle, ScrollView, StyleSheet } from 'react-native'

import { RADIUS, SPACE, TOUCH_SIZE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'

import type { Choice } from './form/choice'
import { Label } from './Label'
import { PressableOpacity } from './PressableOpacity'

interface ChipsProps<Value> {
  choices: readonly (Choice<Value> & { disabled?: boolean })[]
  value: Value | null | undefined
  onChange: (value: Value) => void
}

/** A line of filters or tabs that scrolls sideways, for more of them than `Segments` holds. */
export function Chips<Value>({ choices, value, onChange }: ChipsProps<Value>) {
  const { primary, modalMutedSurface } = usePalette()
  const line = useRef<ScrollView>(null)
  const seen = useRef({ offset: 0, width: 0, chips: new Map<unknown, LayoutRectangle>() })

  function reveal(chosen: Value | null | undefined) {
    const { offset, width, chips } = seen.current
    const chip = chips.get(chosen)
    if (!chip || !width) return
    // The least move that shows all of it.
    const x = Math.min(chip.x - SPACE.lg, Math.max(offset, chip.x + chip.width + SPACE.lg - width))
    line.current?.scrollTo({ x: Math.max(0, x) })
  }

  return (
    <ScrollView
      ref={line}
      onLayout={({ nativeEvent }) => {
        seen.current.width = nativeEvent.layout.width
        reveal(value)
      }}
      onScroll={({ nativeEvent }) => void (seen.current.offset = nativeEvent.contentOffset.x)}
      scrollEventThrottle={16}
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
            accessibilityLabel={choice.count === undefined ? undefined : `${choice.label}, ${choice.count}`}
            aria-selected={isChosen}
            disabled={choice.disabled}
            onPress={() => {
              onChange(choice.value)
              reveal(choice.value)
            }}
            onLayout={({ nativeEvent }) => {
              seen.current.chips.set(choice.value, nativeEvent.layout)
              if (isChosen) reveal(value)
            }}
            style={[
              styles.chip,
              { backgroundColor: isChosen ? primary : modalMutedSurface },
              choice.disabled && styles.disabled,
            ]}
          >
            {choice.leading}
            <Label
              kind="strong"
              tone={isChosen ? 'onPrimary' : 'plain'}
              numberOfLines={1}
              style={styles.label}
            >
              {choice.label}
            </Label>
            {choice.count !== undefined && (
              <Label kind="caption" tone={isChosen ? 'onPrimary' : 'muted'} figure>
                {choice.count}
              </Label>
            )}
          </PressableOpacity>
        )
      })}
    </ScrollView>
  )
}

const styles = StyleSheet.create({
  line: { flexGrow: 0, flexShrink: 0 },
  chips: { gap: SPACE.sm },
  label: { flexShrink: 1 },
  chip: {
    height: TOUCH_SIZE,
    minWidth: TOUCH_SIZE,
    maxWidth: 240,
    justifyContent: 'center',
    flexDirection: 'row',
    alignItems: 'center',
    gap: SPACE.sm,
    paddingHorizontal: SPACE.lg,
    borderRadius: RADIUS.round,
  },
  disabled: { opacity: 0.4 },
})
