import { router, type Href } from 'expo-router'
import { useEffect, useState } from 'react'
import { ScrollView, StyleSheet, View } from 'react-native'

import { Container } from '@/components/ui/Container'
import { FullScreenLoader } from '@/components/ui/FullScreenLoader'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { PADDING } from '@/constants/layout'
import { useAuth } from '@/hooks/useAuth'
import { usePalette } from '@/hooks/theme/usePalette'
import { usePosLayout } from '@/hooks/layout/usePosLayout'
import { useUserNotificationCounts } from '@/hooks/queries/useUserNotifications'
import { useUserProfile } from '@/store/useAppStore'
import { useCurrentLocation, useInitializeDefaultLocation } from '@/store/useLocationStore'
import { useCanAccessAdminFeatures } from '@/store/useTeamStore'

import { MenuTile } from './MenuTile'
import { MENU_TILES } from './menu-tiles'
import { isOffered, useOperator } from './offer'

const TAP_PAUSE_MS = 250
let isOpening = false

/** Two taps in a row open one screen. */
function open(route: Href): void {
  if (isOpening) return
  isOpening = true
  setTimeout(() => (isOpening = false), TAP_PAUSE_MS)
  router.push(route)
}

export function MenuScreen() {
  const palette = usePalette()
  const { isTablet, insets, mobileTabBarHeight } = usePosLayout()
  const operator = useOperator()
  const isAdmin = useCanAccessAdminFeatures()
  const { user } = useAuth()
  const profile = useUserProfile()
  const location = useCurrentLocation()
  const { unreadCount } = useUserNotificationCounts()
  useDefaultLocation(user?.id, location !== null)

  const fullName: string | undefined = profile?.username || user?.user_metadata.name
  const name = fullName?.trim().split(' ')[0] || 'User'

  return (
    <Container edges={['top']} noBottomPadding bgColor={palette.background}>
      <View style={[styles.header, isTablet && [styles.divided, { borderColor: palette.borderColor }]]}>
        <View style={styles.titles}>
          <ThemedText
            accessibilityRole="header"
            numberOfLines={1}
            style={[styles.name, { fontSize: isTablet ? 32 : 24 }]}
          >
            {name}
          </ThemedText>
          <ThemedText numberOfLines={1} style={[styles.business, { color: `${palette.text}99` }]}>
            {location?.name || profile?.business_name || 'My Business'}
          </ThemedText>
        </View>
        {isAdmin && isTablet && <SignOutButton title="Sign Out" />}
      </View>
      <ScrollView
        contentContainerStyle={
          !isTablet && [styles.list, { paddingBottom: mobileTabBarHeight + insets.bottom + PADDING.lg }]
        }
      >
        <View style={!isTablet && styles.grid}>
          {MENU_TILES.filter((tile) => isOffered(tile, operator)).map((tile) => (
            <MenuTile
              key={tile.title}
              tile={tile}
              count={tile.countsUnread ? unreadCount : 0}
              onPress={() => open(tile.route)}
            />
          ))}
        </View>
        {isAdmin && !isTablet && <SignOutButton title={`Sign out ${name}`} />}
      </ScrollView>
    </Container>
  )
}

/** Every business row belongs to a location: without one nothing can be sold. */
function useDefaultLocation(userId: string | undefined, hasLocation: boolean): void {
  const initializeDefaultLocation = useInitializeDefaultLocation()
  useEffect(() => {
    if (userId && !hasLocation) void initializeDefaultLocation(userId)
  }, [userId, hasLocation, initializeDefaultLocation])
}

function SignOutButton({ title }: { title: string }) {
  const { error } = usePalette()
  const { signOut } = useAuth()
  const [isLeaving, setLeaving] = useState(false)

  const leave = async () => {
    setLeaving(true)
    // It clears the operator and the location itself, once the backend has let the user go. The end of the session
    // leads to the welcome screen: by the time that this returns, the next one may be signing in there.
    await signOut()
    setLeaving(false)
  }

  return (
    <>
      <PressableOpacity onPress={leave} style={styles.signOut}>
        <ThemedText style={[styles.signOutText, { color: error }]}>{title}</ThemedText>
      </PressableOpacity>
      <FullScreenLoader visible={isLeaving} backgroundColor="#111827" />
    </>
  )
}

const styles = StyleSheet.create({
  header: { flexDirection: 'row', alignItems: 'center', gap: 16, paddingHorizontal: 20, paddingVertical: 16 },
  divided: { borderBottomWidth: StyleSheet.hairlineWidth },
  titles: { flex: 1 },
  name: { fontFamily: Fonts.bold },
  business: { fontSize: 16 },
  list: { gap: 16, paddingHorizontal: 16 },
  grid: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between', rowGap: 12 },
  signOut: { minHeight: 48, alignItems: 'center', justifyContent: 'center', paddingHorizontal: 12 },
  signOutText: { fontSize: 16, fontFamily: Fonts.bold },
})
