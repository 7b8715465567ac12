/*
 * Turns the start-up machine's state into what is drawn: an error screen, a choice of location,
 * the animated splash, or the register with or without a loading cover. `useSurroundings` feeds
 * sign-in, place, route and network into the machine and then starts it; the machine's store
 * re-renders this component as `initState` moves on. While data loads, `DataLoadCover` runs the
 * load and reports back through the machine's own methods. The hooks in `AppInitializer` stand
 * above its early returns, because React needs them called in the same order at every render.
 */
import { useSegments } from 'expo-router'
import { useEffect, useEffectEvent, useState, type ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { useStore } from 'zustand'

import { ModalLayer } from '@/components/ui/ModalLayer'
import { confirmSignOut } from '@/components/navigation/confirm-sign-out'
import { Z_INDEX } from '@/constants/layout'
import { useAuth } from '@/hooks/useAuth'
import { useBackgroundDuties } from '@/hooks/shell/useBackgroundDuties'
import { useFonts } from '@/hooks/theme/useFonts'
import { usePosPolicyChecks } from '@/hooks/shell/usePosPolicyChecks'
import { useRecovery } from '@/hooks/shell/useRecovery'
import { useStartupTransition } from '@/hooks/shell/useStartupTransition'
import { BLOCKING_RECOVERY_TIMEOUT_MS } from '@/services/app/recovery/tiers'
import { hasValidatedStartupCache } from '@/services/app/startup/cache'
import { createStartupMachine, type StartupMachine } from '@/services/app/startup/machine'
import { hideSplashScreen } from '@/services/platform/device/splash-screen'
import { useNetwork } from '@/services/platform/network-handler'
import { isOnlineState } from '@/services/platform/online'
import { useHasCompletedOnboarding, useIsOnboardingLoading } from '@/store/useAppStore'
import { useCurrentLocation, useLocations } from '@/store/useLocationStore'

import { AnimatedSplashScreen } from './AnimatedSplashScreen'
import { InitializationErrorScreen } from './InitializationErrorScreen'
import { leadsOnByItself } from './landing'
import { LoadingScreen } from './LoadingScreen'
import { SelectLocationModal } from './SelectLocationModal'

/** Decides what is on the screen until the register is ready: nothing of it is drawn before. */
export function AppInitializer({ children }: { children: ReactNode }) {
  // The function itself is passed, not its result, so React calls it for the first render and
  // keeps that one machine for as long as the component is mounted. The effects below rely on this
  // unchanging identity.
  const [machine] = useState(createStartupMachine)
  // Effects of one component run in the order in which they are declared. Called first, this hook
  // gives the machine its facts before any effect of the hooks below runs.
  const { userId, isOnline, isFollowingLink } = useSurroundings(machine)
  const { initialized } = useAuth()
  const { fontsLoaded } = useFonts()
  const locations = useLocations()
  const { initState, error, retryCount, loadMode, isHandingOff } = useStore(machine.state)
  usePosPolicyChecks({ userId, isOnline, initState })
  useBackgroundDuties({ userId, isOnline, initState })
  useRecovery(machine, { userId, isOnline })

  // The native splash may still be up when start-up fails, and would then hide the error and its
  // button. A failure to hide it is only logged.
  useEffect(() => {
    if (initState !== 'error') return
    hideSplashScreen().catch((reason) => console.warn('Failed to hide splash screen on error:', reason))
  }, [initState])

  // The machine's methods are handed on without their receiver, here and below, so they must work
  // without `this`.
  if (initState === 'error') {
    return (
      <InitializationErrorScreen
        error={error}
        retryCount={retryCount}
        onRetry={machine.retryInitialization}
      />
    )
  }
  // Cancelling reaches the machine only once `confirmSignOut` resolves to something truthy.
  // Without a user this state falls through to the register's children.
  if (initState === 'select-location' && userId) {
    return (
      <SelectLocationModal
        visible
        locations={locations}
        onSelect={machine.selectLocation}
        onCancel={async () => (await confirmSignOut()) && machine.cancelLocationChoice()}
      />
    )
  }
  // Decides when waiting for sign-in may stop hiding the children. Signed out with fonts loaded
  // and auth initialized, it is true and the children show. With a user it stays false, and the
  // splash stays up, unless a link is being followed.
  const isSettled = initialized && fontsLoaded && (!userId || isFollowingLink)
  if (
    initState === 'initializing' ||
    initState === 'database-setup' ||
    (initState === 'waiting-auth' && !isSettled)
  )
    return <AnimatedSplashScreen initState={initState} />

  // The check for null also narrows `userId` to a string, which `DataLoadCover` requires.
  const isLoading = initState === 'loading-data' && userId !== null
  // A resume finds the register open. It stays as it was beneath the cover, with all that was typed into it.
  const isRegisterOpen = !isLoading || isHandingOff || loadMode === 'resume'
  // One place for the register beneath the cover and without it: it stays mounted when the cover goes.
  return (
    <View style={styles.fill}>
      {isRegisterOpen && children}
      {isLoading && <DataLoadCover machine={machine} userId={userId} />}
    </View>
  )
}

/** Tells the start-up what the providers above it know, and whenever that changes. */
function useSurroundings(machine: StartupMachine) {
  const { initialized, user, session, isNewUser, signInVersion, signOut } = useAuth()
  // `setForceOffline` is taken out so that `isOnlineState` receives only the remaining network
  // fields.
  const { setForceOffline, ...network } = useNetwork()
  const hasCompletedOnboarding = useHasCompletedOnboarding()
  const isOnboardingLoading = useIsOnboardingLoading()
  const locationId = useCurrentLocation()?.id ?? null
  const [group, screen]: string[] = useSegments()
  const { loadingScreenActive } = useStartupTransition()

  // A user counts only together with a session. A missing session and a session without a user
  // both end as null, never undefined, so later comparisons with null hold.
  const userId = (session && user?.id) ?? null
  const isOnline = isOnlineState(network)
  const isOnboarding = (isNewUser && !hasCompletedOnboarding) || isOnboardingLoading
  const isFollowingLink = leadsOnByItself(group, screen)

  // Reads the latest values when called without being a dependency. `signOut` and
  // `setForceOffline` can therefore change identity without telling the machine anything, while
  // what it receives is still current.
  const follow = useEffectEvent(() =>
    machine.follow({
      isAuthInitialized: initialized,
      userId,
      locationId,
      signInVersion,
      isOnboarding,
      isFollowingLink,
      isOnline,
      loadingScreenActive,
      signOut,
      setForceOffline,
    }),
  )
  useEffect(
    () => follow(),
    [
      initialized,
      userId,
      locationId,
      signInVersion,
      isOnboarding,
      isFollowingLink,
      isOnline,
      loadingScreenActive,
    ],
  )
  // After the first `follow`, which it builds on
  useEffect(() => void machine.initializeApp(), [machine])

  return { userId, isOnline, isFollowingLink }
}

/** A load belongs to a user, a place and an attempt: another of these begins another load. */
function DataLoadCover({ machine, userId }: { machine: StartupMachine; userId: string }) {
  const { loadMode, loadLocationId, retryCount } = useStore(machine.state)
  const resume = {
    failureMode: 'retry',
    timeoutMs: BLOCKING_RECOVERY_TIMEOUT_MS,
    // Asks about the same user and place as the load it stands in for, so a cache validated for
    // another location is not what gets checked.
    canUseCachedFallback: () => hasValidatedStartupCache(userId, loadLocationId),
  } as const
  // The key remounts the screen for a new load, dropping the state of the one before. With user
  // `u1`, no location and mode `startup`, the first attempt is `u1:startup:none:0`; a retry makes
  // it `u1:startup:none:1`, and the load starts afresh.
  const screen = (
    <LoadingScreen
      key={[userId, loadMode, loadLocationId ?? 'none', retryCount].join(':')}
      userId={userId}
      locationId={loadLocationId}
      retryCount={retryCount}
      beforeLoad={machine.prepareDataLoad}
      onReadyForHandoff={machine.beginHandoff}
      onComplete={machine.completeDataLoad}
      {...(loadMode === 'resume' && resume)}
    />
  )
  // At startup the register is mounted only once the handoff begins, so a plain view laid over it
  // is enough.
  if (loadMode === 'startup') return <View style={styles.cover}>{screen}</View>
  // A sheet that was left open is a window above the register, and above any view that covers it.
  return (
    <ModalLayer transparent={false} animationType="none" label="Loading">
      {screen}
    </ModalLayer>
  )
}

/**
 * The cover is a sibling of the register within `fill`. Without absolute positioning the two would
 * share the column's height instead of lying on top of each other.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  cover: { ...StyleSheet.absoluteFill, zIndex: Z_INDEX.top },
})
