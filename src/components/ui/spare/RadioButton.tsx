/*
 * Draws one choice of a group as a pressable row with a ring, texts and an optional icon. It keeps
 * no selection of its own: a press calls `onSelect`, and the owner passes `selected` back, which
 * recolours the row and makes `Dot` appear or vanish. Keeping just one row selected is the owner's
 * task.
 */
import { memo, useEffect, type ReactNode } from 'react'
import {
  StyleSheet,
  View,
  type DimensionValue,
  type StyleProp,
  type TextStyle,
  type ViewStyle,
} from 'react-native'
import Animated, { useAnimatedStyle, useSharedValue, withSpring, withTiming } from 'react-native-reanimated'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { ThemedText } from '@/components/ui/ThemedText'
import { ANIMATION_DURATION, BORDER_RADIUS, BORDER_WIDTH, ICON_SIZE, PADDING } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'

interface RadioButtonProps {
  selected?: boolean
  /**
   * Also called when the row is already selected.
   */
  onSelect?: () => void
  label: string
  value?: string
  description?: string
  labelStyle?: StyleProp<TextStyle>
  valueStyle?: StyleProp<TextStyle>
  descriptionStyle?: StyleProp<TextStyle>
  /**
   * Must be in the form #rrggbb, because the selected background adds two alpha digits to it: 50
   * in hex is 80 of 255, about 31%.
   */
  color?: string
  icon?: ReactNode
  height?: DimensionValue
  style?: StyleProp<ViewStyle>
  /**
   * Replaces the label for screen readers. By default only `label` is given, without `value` or
   * `description`.
   */
  accessibilityLabel?: string
}

/**
 * `memo` skips a render only while every prop is the same as before; a handler, style or icon
 * created anew in the owner's render defeats it.
 */
export const RadioButton = memo(function RadioButton({
  selected = false,
  onSelect,
  label,
  value,
  description,
  labelStyle,
  valueStyle,
  descriptionStyle,
  color,
  icon,
  height,
  style,
  accessibilityLabel = label,
}: RadioButtonProps) {
  const palette = usePalette()
  const accent = color ?? palette.primary
  const borderColor = selected ? accent : palette.borderColor

  return (
    <PressableOpacity
      accessibilityRole="radio"
      accessibilityLabel={accessibilityLabel}
      aria-checked={selected}
      aria-selected={selected}
      onPress={onSelect}
      style={[
        styles.row,
        style,
        height !== undefined && { height },
        { borderColor, backgroundColor: selected ? `${accent}50` : 'transparent' },
      ]}
    >
      <View style={[styles.ring, { borderColor }]}>
        <Dot shown={selected} color={accent} />
      </View>
      <View style={styles.texts}>
        <ThemedText type="defaultSemiBold" style={labelStyle}>
          {label}
        </ThemedText>
        {value ? <ThemedText style={valueStyle}>{value}</ThemedText> : null}
        {description ? <ThemedText style={descriptionStyle}>{description}</ThemedText> : null}
      </View>
      {icon}
    </PressableOpacity>
  )
})

/**
 * Stays mounted when not shown, at scale and opacity 0, so that it can animate both ways.
 */
function Dot({ shown, color }: { shown: boolean; color: string }) {
  // Starts from 0 even for a selected row, so its dot grows in when the row first appears.
  const scale = useSharedValue(0)
  const opacity = useSharedValue(0)
  useEffect(() => {
    scale.set(withSpring(shown ? 1 : 0, { mass: 0.5, damping: 12 }))
    opacity.set(withTiming(shown ? 1 : 0, { duration: ANIMATION_DURATION.D3 }))
  }, [opacity, scale, shown])

  const animated = useAnimatedStyle(() => ({
    opacity: opacity.get(),
    transform: [{ scale: scale.get() }],
  }))
  return <Animated.View style={[styles.dot, { backgroundColor: color }, animated]} />
}

/**
 * `ring` has no size of its own: it wraps the dot and its margin of 1. Scaling does not change
 * layout, so the ring keeps its size while the dot is at 0.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    borderWidth: BORDER_WIDTH.sm,
    borderRadius: BORDER_RADIUS.md,
    padding: PADDING.md,
    gap: PADDING.sm,
  },
  ring: { borderWidth: BORDER_WIDTH.sm, borderRadius: BORDER_RADIUS.rounded },
  dot: { width: ICON_SIZE.xxs, height: ICON_SIZE.xxs, borderRadius: BORDER_RADIUS.rounded, margin: 1 },
  texts: { flex: 1 },
})
