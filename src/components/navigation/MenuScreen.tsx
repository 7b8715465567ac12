import { router, type Href } from 'expo-router'
import { useEffect, useState } from 'react'
import { ScrollView, StyleSheet, View } from 'react-native'

import { LocationManager } from '@/components/locations/LocationManager'
import { SwitcherModal } from '@/components/locations/SwitcherModal'
import { Button } from '@/components/ui/Button'
import { Container } from '@/components/ui/Container'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { PADDING } from '@/constants/layout'
import { useAuth } from '@/hooks/useAuth'
import { usePalette } from '@/hooks/theme/usePalette'
import { usePosLayout } from '@/hooks/layout/usePosLayout'
import { useUserNotificationCounts } from '@/hooks/queries/useUserNotifications'
import { useUserProfile } from '@/store/useAppStore'
import { useCurrentPlaceName, useInitializeDefaultLocation } from '@/store/useLocationStore'
import { useCanAccessAdminFeatures } from '@/store/useTeamStore'

import { MenuTile } from './MenuTile'
import { MENU_TILES } from './menu-tiles'
import { isOffered, useOperator } from './offer'
import { SignOut } from './SignOut'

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
  const placeName = useCurrentPlaceName()
  const { unreadCount } = useUserNotificationCounts()
  useDefaultLocation(user?.id, placeName !== null)
  const [isManagingLocations, setManagingLocations] = useState(false)
  // The locations are not left open for the next operator.
  if (isManagingLocations && !operator.readable.includes('settings')) setManagingLocations(false)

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
            {placeName || profile?.business_name || 'My Business'}
          </ThemedText>
        </View>
        {isAdmin && isTablet && <SwitchLocationButton label="Switch Location" />}
        {isAdmin && isTablet && <SignOutButton title="Sign Out" />}
      </View>
      <ScrollView
        keyboardShouldPersistTaps="handled"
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
              onPress={() => (tile.route ? open(tile.route) : setManagingLocations(true))}
            />
          ))}
        </View>
        {isAdmin && !isTablet && <SignOutButton title={`Sign out ${name}`} />}
        {isAdmin && !isTablet && <SwitchLocationButton label="Switch location" />}
      </ScrollView>
      {isManagingLocations && <LocationManager onClose={() => setManagingLocations(false)} />}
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

function SwitchLocationButton({ label }: { label: string }) {
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <Button compact variant="text" label={label} onPress={() => setOpen(true)} />
      {isOpen && <SwitcherModal onClose={() => setOpen(false)} />}
    </>
  )
}

function SignOutButton({ title }: { title: string }) {
  const { danger } = usePalette()
  return (
    <SignOut>
      {(leave) => (
        <PressableOpacity onPress={leave} style={styles.signOut}>
          <ThemedText style={[styles.signOutText, { color: danger }]}>{title}</ThemedText>
        </PressableOpacity>
      )}
    </SignOut>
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
