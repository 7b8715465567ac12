/*
 * Draws a button with a light that sweeps along its border again and again. The gradient moves
 * behind an opaque face, and the small padding between frame and face lets it through as the
 * border. The frame measures itself after layout, and that width sets how far `sweep` travels.
 */
import { LinearGradient } from 'expo-linear-gradient'
import { useState, type ReactNode } from 'react'
import {
  StyleSheet,
  View,
  type DimensionValue,
  type StyleProp,
  type TextStyle,
  type ViewStyle,
} from 'react-native'
import Animated, { type CSSAnimationProperties } from 'react-native-reanimated'
import { PressableOpacity, type PressableOpacityProps } from '@/components/ui/PressableOpacity'
import { ThemedText, type ThemedTextProps } from '@/components/ui/ThemedText'
import { ANIMATION_DURATION, BORDER_RADIUS, BUTTON_HEIGHT, PADDING, Z_INDEX } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'

interface ShinyButtonProps extends Omit<PressableOpacityProps, 'children' | 'variant'> {
  /**
   * Blocks presses as `disabled` does, and turns the light to the primary colour in place of
   * `buttonColor`.
   */
  loading?: boolean
  title?: string
  titleType?: ThemedTextProps['type']
  titleStyle?: StyleProp<TextStyle>
  image?: ReactNode
  icon?: ReactNode
  children?: ReactNode
  bgColor?: string
  /** The light that runs along the border. */
  buttonColor?: string
  height?: DimensionValue
  width?: DimensionValue
  borderRadius?: number
  /**
   * Goes to the outer frame, while `style` goes to the inner face. In both, the component's own
   * values come later and win: the size and radius on the frame, the layout, background and radius
   * on the face.
   */
  buttonStyle?: StyleProp<ViewStyle>
}

export function ShinyButton({
  disabled,
  loading = false,
  title,
  titleType = 'default',
  titleStyle,
  image,
  icon,
  children,
  bgColor,
  buttonColor,
  height = BUTTON_HEIGHT.md,
  width = '100%',
  borderRadius = BORDER_RADIUS.sm,
  style,
  buttonStyle,
  ...rest
}: ShinyButtonProps) {
  const palette = usePalette()
  // `width` may be a percentage, so the real one is known only after layout. Until then it is 0
  // and the light does not travel.
  const [measuredWidth, setMeasuredWidth] = useState(0)
  const blocked = disabled || loading
  const light = loading ? palette.primary : (buttonColor ?? palette.shinyButtonBorderColor)
  // Applied after `titleStyle`, so next to an image or icon the left padding holds even if
  // `titleStyle` sets another.
  const besidePicture = image || icon ? styles.title : null

  return (
    <View
      style={[styles.frame, buttonStyle, { height, width, borderRadius }]}
      onLayout={(event) => setMeasuredWidth(event.nativeEvent.layout.width)}
    >
      <Animated.View style={[StyleSheet.absoluteFill, sweep(measuredWidth)]}>
        <LinearGradient
          colors={[palette.shinyButtonBackground, light, palette.shinyButtonBackground]}
          start={{ x: 0, y: 1 }}
          end={{ x: 1, y: 0 }}
          style={styles.fill}
        />
      </Animated.View>
      <PressableOpacity
        aria-busy={loading}
        {...rest}
        disabled={blocked}
        style={[styles.pressable, blocked && styles.blocked]}
      >
        <View style={[style, styles.face, { backgroundColor: bgColor ?? palette.background, borderRadius }]}>
          {image}
          {icon}
          {title ? (
            <ThemedText type={titleType} style={[styles.title, titleStyle, besidePicture]}>
              {title}
            </ThemedText>
          ) : null}
          {children}
        </View>
      </PressableOpacity>
    </View>
  )
}

/** Crosses the button from left to right, then waits out of sight for the rest of the cycle. */
const sweep = (width: number): CSSAnimationProperties => {
  // For a width of 300 the light starts at -300, just outside the left edge, and reaches 600 at
  // 41% of the cycle. The end repeats the same transform, so it rests there for the other 59%.
  const gone = { transform: [{ translateX: 2 * width }, { scale: 1.1 }] }
  return {
    animationName: { from: { transform: [{ translateX: -width }, { scale: 1 }] }, '41%': gone, to: gone },
    animationDuration: ANIMATION_DURATION.D30,
    animationIterationCount: 'infinite',
    animationTimingFunction: 'ease-in',
  }
}

/**
 * `frame` must clip its content, or the light would be seen beside the button before and after its
 * crossing.
 */
const styles = StyleSheet.create({
  frame: { overflow: 'hidden', zIndex: Z_INDEX.one },
  fill: { flex: 1 },
  pressable: { flex: 1, padding: PADDING.xxs },
  blocked: { opacity: 0.95 },
  face: { flex: 1, flexDirection: 'row', alignItems: 'center', justifyContent: 'center' },
  title: { paddingLeft: PADDING.sm },
})
