import type { ReactElement, ReactNode } from 'react'
import {
  Pressable,
  StyleSheet,
  View,
  type PressableProps,
  type StyleProp,
  type ViewStyle,
} from 'react-native'

import { RotatingLoader } from '@/components/ui/RotatingLoader'
import { BORDER_RADIUS, BUTTON_HEIGHT, MARGIN } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'
import { selectionTick } from '@/services/platform/device/haptics'

interface ButtonProps extends Omit<PressableProps, 'style' | 'children' | 'onPress' | 'disabled'> {
  onPress: () => void
  children?: ReactNode
  icon?: ReactElement
  iconPosition?: 'left' | 'right'
  loading?: boolean
  disabled?: boolean
  bgColor?: string
  borderColor?: string
  borderWidth?: number
  height?: number
  style?: StyleProp<ViewStyle>
}

export function Button({
  onPress,
  children,
  icon,
  iconPosition = 'left',
  loading = false,
  disabled = false,
  bgColor,
  borderColor,
  borderWidth = 0,
  height = BUTTON_HEIGHT.md,
  style,
  ...rest
}: ButtonProps) {
  const palette = usePalette()
  const spacedIcon = icon && <View style={styles.icon}>{icon}</View>

  return (
    <Pressable
      accessibilityRole="button"
      aria-busy={loading}
      {...rest}
      disabled={disabled || loading}
      onPress={() => {
        selectionTick()
        onPress()
      }}
      style={({ pressed }) => [
        styles.button,
        { backgroundColor: bgColor ?? palette.button, borderColor, borderWidth, height },
        pressed && styles.pressed,
        disabled && styles.disabled,
        style,
      ]}
    >
      {loading ? (
        <RotatingLoader size={24} color={palette.text} />
      ) : (
        <>
          {iconPosition === 'left' && spacedIcon}
          {children}
          {iconPosition === 'right' && spacedIcon}
        </>
      )}
    </Pressable>
  )
}

const styles = StyleSheet.create({
  button: {
    borderRadius: BORDER_RADIUS.sm,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
  },
  icon: { marginHorizontal: MARGIN.sm },
  pressed: { opacity: 0.8, transform: [{ scale: 0.99 }] },
  disabled: { opacity: 0.5 },
})
