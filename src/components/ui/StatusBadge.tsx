import { StyleSheet, View } from 'react-native'

import { RADIUS, SPACE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'

import type { GlyphName } from './glyph'
import { Icon } from './Icon'
import { colorOf, Label, type Tone } from './Label'

interface StatusBadgeProps {
  label: string
  tone?: Tone
  icon?: GlyphName
}

/** As wide as its text: in a column, put it into a `Row`. */
export function StatusBadge({ label, tone = 'muted', icon }: StatusBadgeProps) {
  const backgroundColor = `${colorOf(tone, usePalette())}1f`
  return (
    <View style={[styles.badge, { backgroundColor }]}>
      {icon && <Icon name={icon} size={13} tone={tone} />}
      <Label kind="overline" tone={tone} numberOfLines={1} style={styles.label}>
        {label}
      </Label>
    </View>
  )
}

const styles = StyleSheet.create({
  badge: {
    maxWidth: '100%',
    flexDirection: 'row',
    alignItems: 'center',
    gap: SPACE.xs,
    paddingHorizontal: SPACE.sm,
    paddingVertical: SPACE.xs,
    borderRadius: RADIUS.round,
  },
  label: { flexShrink: 1, letterSpacing: 0 },
})
