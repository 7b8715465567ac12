/*
 * Draws a button with a ring of light that circles its edge. A gradient square turns behind an
 * opaque face, and the frame clips it, so the light shows only in the gap of `m` between frame and
 * face. Nothing here keeps state; the turning is left to the style from `fullTurn`.
 */
import { LinearGradient } from 'expo-linear-gradient'
import type { ReactNode } from 'react'
import { StyleSheet, View, type DimensionValue, type StyleProp, type ViewStyle } from 'react-native'
import Animated from 'react-native-reanimated'
import { PressableOpacity, type PressableOpacityProps } from '@/components/ui/PressableOpacity'
import { fullTurn } from '@/components/ui/motion'
import {
  ANIMATION_DURATION,
  BORDER_RADIUS,
  BUTTON_HEIGHT,
  MARGIN,
  ScreenWidth,
  Z_INDEX,
} from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'

interface GlowButtonProps extends Omit<PressableOpacityProps, 'children' | 'variant'> {
  children?: ReactNode
  /**
   * Needs at least two. By default the primary colour shines between two faint ends.
   */
  colors?: readonly [string, string, ...string[]]
  /** Milliseconds of one turn of the light. */
  duration?: number
  height?: DimensionValue
  width?: DimensionValue
  borderRadius?: number
  /** Thickness of the lit ring. */
  m?: number
  bgColor?: string
  buttonStyle?: StyleProp<ViewStyle>
  containerStyle?: StyleProp<ViewStyle>
}

/**
 * The face's corner radius is the frame's less `m`, which keeps the ring equally thick round the
 * corners: 12 with a ring of 4 gives 8.
 */
export function GlowButton({
  children,
  colors,
  duration = ANIMATION_DURATION.D30,
  height = BUTTON_HEIGHT.md,
  width = BUTTON_HEIGHT.md,
  borderRadius = BORDER_RADIUS.sm,
  m = MARGIN.sm,
  bgColor,
  buttonStyle,
  containerStyle,
  style,
  ...rest
}: GlowButtonProps) {
  const palette = usePalette()
  // Adds two hex digits of alpha, about 6%, so the primary colour must be in the form #rrggbb.
  const faint = `${palette.primary}10`
  // The diagonal of a square on the longer side, so that the frame stays covered at every angle.
  // For 100 by 50 it is about 141.
  const side = Math.SQRT2 * Math.max(sizeOf(width), sizeOf(height))

  return (
    <PressableOpacity variant="active" accessible {...rest} style={[{ height, width }, style]}>
      <View style={[styles.frame, { height, width, borderRadius }, containerStyle]}>
        <Animated.View style={[styles.light, { width: side, height: side }, fullTurn(duration)]}>
          <LinearGradient
            colors={colors ?? [faint, palette.primary, faint]}
            start={{ x: 0, y: 0 }}
            end={{ x: 1, y: 0 }}
            style={styles.fill}
          />
        </Animated.View>
        <View
          style={[
            styles.face,
            { inset: m, borderRadius: borderRadius - m, backgroundColor: bgColor ?? palette.background },
            buttonStyle,
          ]}
        >
          {children}
        </View>
      </View>
    </PressableOpacity>
  )
}

/**
 * A size such as '100%' is no number to reckon with, so the screen width stands in for it.
 */
const sizeOf = (dimension: DimensionValue) => (typeof dimension === 'number' ? dimension : ScreenWidth)

const styles = StyleSheet.create({
  frame: { alignItems: 'center', justifyContent: 'center', overflow: 'hidden' },
  light: { position: 'absolute' },
  fill: { flex: 1 },
  face: { position: 'absolute', zIndex: Z_INDEX.one, alignItems: 'center', justifyContent: 'center' },
})
