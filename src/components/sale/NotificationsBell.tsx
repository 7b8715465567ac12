import { router } from 'expo-router'
import Bell from 'lucide-react-native/icons/bell'
import { StyleSheet, Text, View } from 'react-native'

import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { BRAND_ACCENT } from '@/constants/Colors'
import { Fonts } from '@/constants/Fonts'
import { TOUCH_SIZE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'
import { useUserNotificationCounts } from '@/hooks/queries/useUserNotifications'
import { inkOn } from '@/utils/contrast'

const ROUTE = '/(auth)/(tabs)/notifications'
const URGENT_RED = '#EF4444'

function openNotifications() {
  try {
    router.push(ROUTE)
  } catch (error) {
    console.error('[POS] Error navigating to notifications:', error)
  }
}

export function NotificationsBell() {
  const { text, button } = usePalette()
  const { data = [], unreadCount } = useUserNotificationCounts()
  const hasNewOrder = data.some(({ read_at, category }) => !read_at && category === 'online-order.received')
  const badgeColor = hasNewOrder ? URGENT_RED : BRAND_ACCENT
  return (
    <PressableOpacity
      accessibilityLabel={unreadCount > 0 ? `Notifications, ${unreadCount} unread` : 'Notifications'}
      onPress={openNotifications}
      style={[styles.button, { backgroundColor: button }]}
    >
      <Bell size={20} color={text} />
      {unreadCount > 0 && (
        <View style={[styles.badge, { backgroundColor: badgeColor }]}>
          <Text style={[styles.count, { color: inkOn(badgeColor) }]}>
            {unreadCount > 9 ? '9+' : unreadCount}
          </Text>
        </View>
      )}
    </PressableOpacity>
  )
}

const styles = StyleSheet.create({
  button: {
    width: TOUCH_SIZE,
    height: TOUCH_SIZE,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 10,
  },
  badge: {
    position: 'absolute',
    top: -5,
    right: -5,
    minWidth: 18,
    height: 18,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 4,
    borderRadius: 9,
  },
  count: { fontSize: 11, fontFamily: Fonts.bold },
})
