import { LinearGradient } from 'expo-linear-gradient'
import { useState, type ReactNode } from 'react'
import { StyleSheet, View, type DimensionValue } from 'react-native'
import Animated, { type CSSAnimationProperties } from 'react-native-reanimated'
import { PressableOpacity, type PressableOpacityProps } from '@/components/ui/PressableOpacity'
import { RotatingLoader } from '@/components/ui/RotatingLoader'
import { ThemedView } from '@/components/ui/ThemedView'
import { fullTurn } from '@/components/ui/motion'
import { ANIMATION_DURATION } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'

interface AnimatedBorderButtonProps extends Omit<PressableOpacityProps, 'children' | 'style' | 'variant'> {
  width?: DimensionValue
  height?: number
  borderRadius?: number
  /** Width of the light that runs around. */
  sliderWidth?: number
  /** Thickness of the lit border. */
  sliderHeight?: number
  /** Milliseconds of one lap. */
  delayInAnimation?: number
  pathColor?: string
  sliderColor?: string
  innerContainerColor?: string
  loading?: boolean
  children?: ReactNode
}

export function AnimatedBorderButton({
  width = 200,
  height = 50,
  borderRadius = 50,
  sliderWidth = 80,
  sliderHeight = 5,
  delayInAnimation = ANIMATION_DURATION.D30,
  pathColor = '#ffce0010',
  sliderColor = '#FFDA47',
  innerContainerColor = '#ffce0010',
  loading = false,
  children,
  ...rest
}: AnimatedBorderButtonProps) {
  const { text } = usePalette()
  const [measuredWidth, setMeasuredWidth] = useState(0)
  const trackWidth = typeof width === 'number' ? width : measuredWidth
  const isCircle = width === height && borderRadius >= height / 2

  return (
    <PressableOpacity
      aria-busy={loading}
      {...rest}
      onLayout={(event) => setMeasuredWidth(event.nativeEvent.layout.width)}
      style={[styles.track, { width, height, borderRadius, backgroundColor: pathColor }]}
    >
      {measuredWidth > 0 && (
        <Animated.View
          style={[styles.strip, !isCircle && backAndForth(trackWidth / 2 - borderRadius, delayInAnimation)]}
        >
          <Animated.View
            style={[
              { width: sliderWidth, height: Math.hypot(trackWidth, height) },
              fullTurn(delayInAnimation),
            ]}
          >
            <LinearGradient
              colors={[
                `${sliderColor}02`,
                `${sliderColor}90`,
                sliderColor,
                `${sliderColor}90`,
                `${sliderColor}02`,
              ]}
              start={{ x: 0, y: 0 }}
              end={{ x: 1, y: 0 }}
              style={styles.half}
            />
            <View style={[styles.half, { backgroundColor: pathColor }]} />
          </Animated.View>
        </Animated.View>
      )}
      <View
        style={[
          styles.face,
          {
            inset: sliderHeight,
            borderRadius: Math.max(0, borderRadius - 2),
            backgroundColor: innerContainerColor,
          },
        ]}
      >
        {loading ? (
          <ThemedView style={styles.loading}>
            <RotatingLoader size={20} color={text} />
          </ThemedView>
        ) : (
          children
        )}
      </View>
    </PressableOpacity>
  )
}

/** To the right end in the first quarter of a lap, back to the left in the third, resting in between. */
const backAndForth = (reach: number, duration: number): CSSAnimationProperties => {
  const left = { transform: [{ translateX: -reach }] }
  const right = { transform: [{ translateX: reach }] }
  return {
    animationName: { from: left, '25%': right, '50%': right, '75%': left, to: left },
    animationDuration: duration,
    animationIterationCount: 'infinite',
    animationTimingFunction: 'linear',
  }
}

const styles = StyleSheet.create({
  track: { alignItems: 'center', justifyContent: 'center', overflow: 'hidden' },
  strip: { position: 'absolute' },
  half: { flex: 1 },
  face: { position: 'absolute', overflow: 'hidden' },
  loading: { flex: 1, alignItems: 'center', justifyContent: 'center' },
})
