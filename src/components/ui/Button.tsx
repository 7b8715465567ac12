import type { ReactElement, ReactNode } from 'react'
import {
  Pressable,
  StyleSheet,
  View,
  type PressableProps,
  type StyleProp,
  type ViewStyle,
} from 'react-native'

import type { Palette } from '@/constants/Colors'
import { RADIUS, SPACE, TOUCH_SIZE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'
import { showToast } from '@/services/domain/app-functions'
import { selectionTick } from '@/services/platform/device/haptics'
import { inkOn } from '@/utils/contrast'

import type { GlyphName } from './glyph'
import { Icon } from './Icon'
import { colorOf, Label, type Tone } from './Label'
import { useMeantPress } from './meant-press'
import { RotatingLoader } from './RotatingLoader'
import { usePress } from './usePress'

type Variant = 'primary' | 'secondary' | 'danger' | 'text'

const TONES: Record<Variant, Tone> = {
  primary: 'onPrimary',
  secondary: 'plain',
  danger: 'danger',
  text: 'primary',
}

const groundOf = (variant: Variant, { primary, modalMutedSurface, danger }: Palette) =>
  ({ primary, secondary: modalMutedSurface, danger: `${danger}1f`, text: 'transparent' })[variant]

interface ButtonProps extends Omit<PressableProps, 'style' | 'children' | 'onPress' | 'disabled'> {
  /** While a promise that it answers is pending, the button is busy. */
  onPress: () => unknown
  label?: string
  /** In place of a label. */
  children?: ReactNode
  variant?: Variant
  /** For headers and rows. */
  compact?: boolean
  /** Shares its row's width with its neighbours. */
  fill?: boolean
  icon?: GlyphName | ReactElement
  iconPosition?: 'left' | 'right'
  loading?: boolean
  /** A text switches it off too, and is shown when it is pressed. */
  disabled?: boolean | string
  bgColor?: string
  borderColor?: string
  borderWidth?: number
  height?: number
  style?: StyleProp<ViewStyle>
}

export function Button({
  onPress,
  label,
  children,
  variant = label ? 'primary' : 'secondary',
  compact,
  fill,
  icon,
  iconPosition = 'left',
  loading = false,
  disabled = false,
  bgColor,
  borderColor,
  borderWidth = 0,
  height = compact ? TOUCH_SIZE : 52,
  style,
  ...rest
}: ButtonProps) {
  const palette = usePalette()
  const { press, isBusy: isWorking } = usePress(onPress)
  const ifMeant = useMeantPress()
  const isBusy = loading || isWorking
  const tone = bgColor && variant === 'primary' ? inkOn(bgColor) : TONES[variant]
  const shownIcon = typeof icon === 'string' ? <Icon name={icon} tone={tone} /> : icon

  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      aria-busy={isBusy}
      {...rest}
      disabled={disabled === true || isBusy}
      onPress={(event) =>
        ifMeant(event, () => {
          selectionTick()
          if (disabled) showToast(String(disabled))
          else press()
        })
      }
      style={({ pressed }) => [
        styles.button,
        {
          backgroundColor: bgColor ?? groundOf(variant, palette),
          borderColor,
          borderWidth,
          minHeight: height,
        },
        compact && styles.compact,
        fill && styles.fill,
        pressed && styles.pressed,
        Boolean(disabled) && styles.disabled,
        style,
      ]}
    >
      {isBusy ? (
        <View style={styles.loader}>
          <RotatingLoader size={22} color={colorOf(tone, palette)} />
        </View>
      ) : (
        <>
          {iconPosition === 'left' && shownIcon}
          {label ? (
            <Label kind={compact ? 'strong' : 'heading'} tone={tone} center style={styles.label}>
              {label}
            </Label>
          ) : null}
          {children}
          {iconPosition === 'right' && shownIcon}
        </>
      )}
    </Pressable>
  )
}

const styles = StyleSheet.create({
  button: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: SPACE.sm,
    paddingHorizontal: SPACE.lg,
    borderRadius: RADIUS.md,
    borderCurve: 'continuous',
  },
  compact: { minWidth: TOUCH_SIZE, gap: SPACE.xs, paddingHorizontal: SPACE.md },
  fill: { flex: 1 },
  label: { flexShrink: 1, fontVariant: ['tabular-nums'] },
  loader: { paddingHorizontal: SPACE.sm },
  pressed: { opacity: 0.8, transform: [{ scale: 0.99 }] },
  disabled: { opacity: 0.5 },
})
