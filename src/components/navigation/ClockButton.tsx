/*
 * Draws the button that clocks a team member in or out, in one shape for a tablet's rail and
 * another for a phone's tab bar. The team store decides between in and out, while the busy state
 * and the number of unsent records come from the parent. The button clocks nobody itself: a press
 * is reported as activity and then handed to onPress.
 */
import LogIn from 'lucide-react-native/icons/log-in'
import LogOut from 'lucide-react-native/icons/log-out'
import { ActivityIndicator, StyleSheet, View } from 'react-native'

import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { usePalette } from '@/hooks/theme/usePalette'
import { usePosLayout } from '@/hooks/layout/usePosLayout'
import { notifyPosActivity } from '@/services/platform/pos-activity'
import { useCurrentTeamMember } from '@/store/useTeamStore'
import { inkOn } from '@/utils/contrast'

interface ClockButtonProps {
  onPress: () => void
  isBusy: boolean
  /** Clock records that the backend does not have yet. */
  pendingCount: number
}

export function ClockButton({ onPress, isBusy, pendingCount }: ClockButtonProps) {
  const { error } = usePalette()
  // Follows from the background colour, so label, icon and spinner change along with the palette.
  const ink = inkOn(error)
  const { isTablet, insets, tabBarIconSize, tabBarLabelFontSize } = usePosLayout()
  const isClockedIn = useCurrentTeamMember() !== null
  const Icon = isClockedIn ? LogOut : LogIn

  // While busy the button is disabled and a spinner takes the icon's place, so a second press
  // cannot start. The badge tests for more than 0 because a bare 0 would be rendered as text
  // outside a text element, which React Native does not accept. The hint repeats the count for
  // screen readers, as the label replaces the badge's text.
  return (
    <PressableOpacity
      accessibilityLabel={isClockedIn ? 'Clock Out' : 'Clock In'}
      accessibilityHint={pendingCount ? `${pendingCount} clock records wait to be sent` : undefined}
      aria-busy={isBusy}
      disabled={isBusy}
      onPress={() => {
        notifyPosActivity()
        onPress()
      }}
      style={[
        isTablet ? styles.inRail : [styles.inBar, { paddingBottom: insets.bottom }],
        { backgroundColor: error },
      ]}
    >
      <View>
        {isBusy ? (
          <ActivityIndicator size={tabBarIconSize} color={ink} />
        ) : (
          <Icon size={tabBarIconSize} color={ink} />
        )}
        {pendingCount > 0 && (
          <View style={styles.badge}>
            <ThemedText style={styles.badgeText}>{pendingCount}</ThemedText>
          </View>
        )}
      </View>
      {isTablet ? null : (
        <ThemedText style={[styles.label, { color: ink, fontSize: tabBarLabelFontSize }]}>
          {isClockedIn ? 'Out' : 'In'}
        </ThemedText>
      )}
    </PressableOpacity>
  )
}

/**
 * The badge is positioned absolutely, so it does not push the icon aside. Its radius is half its
 * height of 18: one digit gives a circle, a longer count widens it.
 */
const styles = StyleSheet.create({
  inRail: {
    height: 52,
    marginHorizontal: 8,
    borderRadius: 12,
    alignItems: 'center',
    justifyContent: 'center',
  },
  inBar: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 3 },
  label: { fontFamily: Fonts.bold },
  badge: {
    position: 'absolute',
    top: -8,
    left: 14,
    minWidth: 18,
    height: 18,
    paddingHorizontal: 4,
    borderRadius: 9,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: '#F59E0B',
  },
  badgeText: { fontSize: 11, lineHeight: 14, fontFamily: Fonts.bold, color: '#000000' },
})
