import Ionicons from '@expo/vector-icons/Ionicons'
import { StyleSheet } from 'react-native'

import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { usePalette } from '@/hooks/theme/usePalette'
import { usePosLayout } from '@/hooks/layout/usePosLayout'

import type { MenuTile as Tile } from './menu-tiles'

interface MenuTileProps {
  tile: Pick<Tile, 'title' | 'icon' | 'label'>
  /** Shown while it is above 0. */
  count?: number
  onPress: () => void
}

/** A row of a tablet's list, a card of a phone's grid. */
export function MenuTile({ tile: { title, icon: Icon, label }, count = 0, onPress }: MenuTileProps) {
  const { borderColor, button, danger, text } = usePalette()
  const grey = `${text}99`
  const { isTablet } = usePosLayout()
  return (
    <PressableOpacity
      accessibilityLabel={count > 0 ? `${title}, ${count} unread` : title}
      onPress={onPress}
      style={[styles.tile, isTablet ? styles.row : styles.card, { borderColor }]}
    >
      <Icon size={isTablet ? 22 : 20} color={grey} strokeWidth={1.5} />
      <ThemedText numberOfLines={1} style={[styles.title, { fontSize: isTablet ? 16 : 14 }]}>
        {title}
      </ThemedText>
      {label ? (
        <ThemedText style={[styles.label, { color: grey, backgroundColor: button }]}>{label}</ThemedText>
      ) : null}
      {count > 0 && <ThemedText style={[styles.count, { color: danger }]}>{count}</ThemedText>}
      {isTablet && (
        <Ionicons aria-hidden name="chevron-forward" size={20} color={grey} style={styles.chevron} />
      )}
    </PressableOpacity>
  )
}

const styles = StyleSheet.create({
  tile: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  row: { minHeight: 56, paddingHorizontal: 20, borderBottomWidth: StyleSheet.hairlineWidth },
  card: { width: '48%', minHeight: 56, gap: 8, paddingHorizontal: 12, borderWidth: 1, borderRadius: 12 },
  title: { flexShrink: 1 },
  label: {
    flexShrink: 0,
    overflow: 'hidden',
    paddingHorizontal: 8,
    paddingVertical: 2,
    borderRadius: 8,
    fontSize: 12,
    fontFamily: Fonts.bold,
  },
  count: { fontSize: 14, fontFamily: Fonts.bold },
  chevron: { marginLeft: 'auto' },
})
