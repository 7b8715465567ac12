import { useEffect } from 'react'
import Animated, { Easing, useAnimatedProps, useSharedValue, withTiming } from 'react-native-reanimated'
import Svg, { Circle } from 'react-native-svg'

import { BRAND_ACCENT } from '@/constants/Colors'

const SIZE = 72
const THICKNESS = 6
const RADIUS = (SIZE - THICKNESS) / 2
const LENGTH = 2 * Math.PI * RADIUS
const circle = { cx: SIZE / 2, cy: SIZE / 2, r: RADIUS, strokeWidth: THICKNESS, fill: 'none' }

const Arc = Animated.createAnimatedComponent(Circle)

/** How long a load takes is not known: the ring fills most of the way at its own pace, and the rest at the end. */
export function ProgressRing({ isComplete }: { isComplete: boolean }) {
  const filled = useSharedValue(0)
  useEffect(() => {
    const [target, duration] = isComplete ? [1, 220] : [0.85, 2400]
    filled.set(withTiming(target, { duration, easing: Easing.out(Easing.cubic) }))
  }, [filled, isComplete])
  const arc = useAnimatedProps(() => ({ strokeDashoffset: LENGTH * (1 - filled.get()) }))

  return (
    <Svg width={SIZE} height={SIZE} role="progressbar" aria-label="Loading">
      <Circle {...circle} stroke={`${BRAND_ACCENT}1a`} />
      <Arc
        {...circle}
        animatedProps={arc}
        stroke={BRAND_ACCENT}
        strokeLinecap="round"
        strokeDasharray={LENGTH}

        transform={`rotate(-90 ${SIZE / 2} ${SIZE / 2})`}
      />
    </Svg>
  )
}
