/*
 * Draws the strip above the library: who is at the register and where, the search field if there
 * is room, the notifications and, on tablets, the switch between grid and list. It keeps no state
 * of its own: names come from the stores, while the search field and view mode come from the
 * parent, which also carries out the switch. A touch that no control takes falls through to a
 * layer behind them, which closes the keyboard.
 */
import LayoutGrid from 'lucide-react-native/icons/layout-grid'
import List from 'lucide-react-native/icons/list'
import type { ReactNode } from 'react'
import { Keyboard, Pressable, StyleSheet, Text, View } from 'react-native'

import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { Fonts } from '@/constants/Fonts'
import { TOUCH_SIZE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'
import { usePosLayout } from '@/hooks/layout/usePosLayout'
import { useUserProfile } from '@/store/useAppStore'
import { useCurrentPlaceName } from '@/store/useLocationStore'
import { useCurrentSession, useCurrentTeamMember } from '@/store/useTeamStore'

import { getDisplayName } from './display-name'
import type { ViewMode } from './library/CatalogItemRow'
import { sideRoom } from './library/side-room'
import { NotificationsBell } from './NotificationsBell'

/**
 * A falsy `searchField` means the field is elsewhere; the titles then stretch over the free width
 * instead of keeping to a narrow column.
 */
interface TopBarProps {
  /** Where the bar is too narrow for it, it stands in the library. */
  searchField: ReactNode
  viewMode: ViewMode
  toggleViewMode: () => void
}

/** A touch beside its controls ends typing. */
export function TopBar({ searchField, viewMode, toggleViewMode }: TopBarProps) {
  // `text` has to be a six-digit hex colour, because the location line appends two alpha digits to
  // it: `#112233` becomes `#11223399`, which is 60% opaque (0x99 is 153 of 255).
  const { text, button } = usePalette()
  const { isTablet } = usePosLayout()
  const locationName = useCurrentPlaceName()
  const name = getDisplayName(useCurrentTeamMember(), useCurrentSession(), useUserProfile()?.username)
  // The icon shows the mode in use, whereas the button's accessibility label names the one a press
  // leads to: in grid mode, the grid icon with "Show items as a list".
  const ViewIcon = viewMode === 'grid' ? LayoutGrid : List

  return (
    <View style={[styles.bar, { paddingHorizontal: sideRoom(isTablet) }]}>
      {/* Behind the controls: around them it would take their touches too, and the search field its focus. */}
      <Pressable accessible={false} onPress={Keyboard.dismiss} style={StyleSheet.absoluteFill} />
      <View style={searchField ? styles.titlesBesideSearch : styles.titles}>
        <Text
          accessibilityRole="header"
          numberOfLines={1}
          style={[styles.name, { color: text, fontSize: isTablet ? 20 : 18 }]}
        >
          {name}
        </Text>
        <Text numberOfLines={1} style={[styles.location, { color: `${text}99` }]}>
          {locationName || 'Current location'}
        </Text>
      </View>
      {searchField ? <View style={styles.search}>{searchField}</View> : null}
      <NotificationsBell />
      {isTablet && (
        <PressableOpacity
          accessibilityLabel={viewMode === 'grid' ? 'Show items as a list' : 'Show items as a grid'}
          onPress={toggleViewMode}
          style={[styles.button, { backgroundColor: button }]}
        >
          <ViewIcon size={20} color={text} />
        </PressableOpacity>
      )}
    </View>
  )
}

/** The line below is then level with the one below the cart's header. */
const marginBottom = -StyleSheet.hairlineWidth

/**
 * Both title styles ignore touches, so that a tap on the names reaches the keyboard-closing layer
 * behind them. Beside the search field the titles get at most 30% of the width, but the minimum
 * wins on a narrow bar: where 30% comes to 120, they still take 140.
 */
const styles = StyleSheet.create({
  bar: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingVertical: 8, marginBottom },
  titlesBesideSearch: { minWidth: 140, maxWidth: '30%', flexShrink: 0, pointerEvents: 'none' },
  titles: { flex: 1, pointerEvents: 'none' },
  name: { fontFamily: Fonts.bold },
  location: { marginTop: 2, fontSize: 12, fontFamily: Fonts.regular },
  search: { flex: 1 },
  button: {
    width: TOUCH_SIZE,
    height: TOUCH_SIZE,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 10,
  },
})
