import { Pressable, type PressableProps, type StyleProp, type View, type ViewStyle } from 'react-native'
import type { Ref } from 'react'

import { selectionTick } from '@/services/platform/device/haptics'

import { useMeantPress } from './meant-press'

export interface PressableOpacityProps extends Omit<PressableProps, 'style'> {
  style?: StyleProp<ViewStyle>
  /** "active" also dims while pressed. */
  variant?: 'default' | 'active'
  ref?: Ref<View>
}

export function PressableOpacity({ style, variant = 'default', onPress, ...rest }: PressableOpacityProps) {
  const ifMeant = useMeantPress('repeatable')
  return (
    <Pressable
      accessibilityRole="button"
      {...rest}
      onPress={(event) =>
        ifMeant(event, () => {
          selectionTick()
          onPress?.(event)
        })
      }
      style={({ pressed }) => [
        style,
        { transform: [{ scale: pressed ? 0.99 : 1 }] },
        variant === 'active' && pressed && { opacity: 0.8 },
      ]}
    />
  )
}
