import { ActivityIndicator, StyleSheet } from 'react-native'

import { RADIUS, TOUCH_SIZE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'

import type { GlyphName } from './glyph'
import { Icon } from './Icon'
import type { Tone } from './Label'
import { PressableOpacity } from './PressableOpacity'
import { usePress } from './usePress'

interface IconButtonProps {
  icon: GlyphName
  /** What a screen reader says. */
  label: string
  /** While a promise that it answers is pending, the button is busy. */
  onPress: () => unknown
  tone?: Tone
  /** Without a ground of its own. */
  bare?: boolean
  disabled?: boolean
}

export function IconButton({ icon, label, onPress, tone, bare, disabled }: IconButtonProps) {
  const { modalMutedSurface, mutedText } = usePalette()
  const { press, isBusy } = usePress(onPress)
  return (
    <PressableOpacity
      variant="active"
      accessibilityLabel={label}
      disabled={disabled || isBusy}
      onPress={press}
      style={[styles.button, !bare && { backgroundColor: modalMutedSurface }, disabled && styles.disabled]}
    >
      {isBusy ? <ActivityIndicator color={mutedText} /> : <Icon name={icon} size={22} tone={tone} />}
    </PressableOpacity>
  )
}

const styles = StyleSheet.create({
  button: {
    width: TOUCH_SIZE,
    height: TOUCH_SIZE,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: RADIUS.md,
  },
  disabled: { opacity: 0.35 },
})
