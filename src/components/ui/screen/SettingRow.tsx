import type { ReactNode } from 'react'
import { Pressable, StyleSheet, View, type PressableProps } from 'react-native'

import type { GlyphName } from '@/components/ui/glyph'
import { Icon } from '@/components/ui/Icon'
import { Label, type Tone } from '@/components/ui/Label'
import { Column } from '@/components/ui/layout'
import { useMeantPress } from '@/components/ui/meant-press'
import { SPACE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'
import { selectionTick } from '@/services/platform/device/haptics'

export interface SettingRowProps extends Pick<
  PressableProps,
  | 'accessibilityRole'
  | 'accessibilityLabel'
  | 'aria-checked'
  | 'aria-selected'
  | 'aria-expanded'
  | 'onLongPress'
  | 'onPressIn'
> {
  title: string
  subtitle?: string | null
  /** Below the subtitle: a line with a colour of its own, a badge. */
  note?: ReactNode
  /** At the right. A short one is never cut off. */
  value?: string | null
  icon?: GlyphName
  /** In place of the icon: an avatar. */
  leading?: ReactNode
  /** In place of the chevron, and a part of what is pressed: a badge, a mark. */
  trailing?: ReactNode
  /** Buttons of their own, beside what is pressed. */
  actions?: ReactNode
  tone?: Tone
  /** Its detail is the one that is shown. */
  isSelected?: boolean
  disabled?: boolean
  onPress?: () => unknown
}

/** A line of a list, of settings or of facts. */
export function SettingRow({
  title,
  subtitle,
  note,
  value,
  icon,
  leading,
  trailing,
  actions,
  tone = 'plain',
  isSelected,
  disabled,
  onPress,
  ...access
}: SettingRowProps) {
  const { primary } = usePalette()
  const ifMeant = useMeantPress()
  const content = (
    <>
      {leading ?? (icon && <Icon name={icon} size={22} tone={tone === 'plain' ? 'muted' : tone} />)}
      <Column fill gap={0} style={styles.texts}>
        <Label kind="strong" tone={tone} numberOfLines={2}>
          {title}
        </Label>
        {subtitle ? (
          <Label kind="caption" tone="muted">
            {subtitle}
          </Label>
        ) : null}
        {note}
      </Column>
      {value ? (
        <Label figure style={styles.value}>
          {value}
        </Label>
      ) : null}
      {trailing ?? (onPress && !actions && <Icon name="chevron-forward" size={18} tone="muted" />)}
    </>
  )

  return (
    <View
      style={[styles.row, isSelected && { backgroundColor: `${primary}1a` }, disabled && styles.disabled]}
    >
      {onPress ? (
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={[title, subtitle, value].filter(Boolean).join(', ')}
          {...access}
          disabled={disabled}
          onPress={(event) =>
            ifMeant(event, () => {
              selectionTick()
              onPress()
            })
          }
          style={({ pressed }) => [styles.content, pressed && styles.pressed]}
        >
          {content}
        </Pressable>
      ) : (
        <View style={styles.content}>{content}</View>
      )}
      {actions ? <View style={styles.actions}>{actions}</View> : null}
    </View>
  )
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center' },
  content: {
    flex: 1,
    minHeight: 56,
    flexDirection: 'row',
    alignItems: 'center',
    gap: SPACE.md,
    paddingHorizontal: SPACE.lg,
    paddingVertical: SPACE.sm,
  },
  texts: { minWidth: 64 },
  value: { maxWidth: '60%', textAlign: 'right' },
  actions: { flexDirection: 'row', alignItems: 'center', gap: SPACE.xs, paddingRight: SPACE.sm },
  pressed: { opacity: 0.7 },
  disabled: { opacity: 0.5 },
})
