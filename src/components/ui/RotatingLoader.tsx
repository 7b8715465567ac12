import LoaderGlyph from 'lucide-react-native/icons/loader'
import type { StyleProp, ViewStyle } from 'react-native'
import Animated from 'react-native-reanimated'

import { fullTurn } from '@/components/ui/motion'
import { Colors } from '@/constants/Colors'
import { ANIMATION_DURATION } from '@/constants/layout'

interface RotatingLoaderProps {
  size?: number
  color?: string
  style?: StyleProp<ViewStyle>
}

export function RotatingLoader({ size = 20, color = Colors.light.borderColor, style }: RotatingLoaderProps) {
  return (
    <Animated.View
      accessible
      accessibilityRole="progressbar"
      accessibilityLabel="Loading"
      style={[fullTurn(ANIMATION_DURATION.D10), style]}
    >
      <LoaderGlyph size={size} color={color} />
    </Animated.View>
  )
}
