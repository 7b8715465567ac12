/*
 * Decides whether a signed-in user sees the app, the profile wizard or a waiting text, and mounts
 * the helpers that run beside the screens while selling. useProfileVerdict derives one verdict
 * from the session, the app store and, if the store has no profile, a read of its own.
 * AuthGatedStack turns that verdict into a redirect or into the route stack.
 */
import { router, useSegments, type NativeStackNavigationOptions } from 'expo-router'
import { useEffect, useState } from 'react'
import { StyleSheet } from 'react-native'

import { DeletedLocationNotice } from '@/components/locations/DeletedLocationNotice'
import { BackgroundOrderReceiver } from '@/components/tickets/BackgroundOrderReceiver'
import { Waiting } from '@/components/ui/list/QueryView'
import { ThemedView } from '@/components/ui/ThemedView'
import { useAuth } from '@/hooks/useAuth'
import { isProfileComplete } from '@/services/domain/profile-service/business-profile'
import { getProfile } from '@/services/domain/profile-service'
import { appEvents } from '@/services/platform/events'
import {
  useAppStore,
  useHasCompletedOnboarding,
  useIsFoundingBusiness,
  useIsOnboardingLoading,
  useUserProfile,
} from '@/store/useAppStore'
import type { BusinessProfile } from '@/types/profile'

import { LoneClockPad } from './ClockPad'
import { mayOpen, useOperator } from './offer'
import { RouteStack } from './RouteStack'

const PROFILE_WIZARD = '/(auth)/complete-profile'

const OPTIONS: Record<string, NativeStackNavigationOptions> = {
  // Not a full-screen one: some of its dialogs let the screen below show through.
  '(modals)': { presentation: 'transparentModal', animation: 'slide_from_bottom' },
}

/** What a signed-in user sees. A business without a complete profile gets the profile wizard first. */
export function AuthGatedStack() {
  const verdict = useProfileVerdict()
  const segments: string[] = useSegments()
  // Staff who may not fill it in go on selling.
  const isWizardDue = mayOpen(PROFILE_WIZARD, useOperator()) && verdict === 'incomplete'
  // Keeps the redirect from aiming at the screen already open, and the waiting view from covering
  // the wizard.
  const isAtWizard = segments.includes('complete-profile')
  const mustLeave = isWizardDue && !isAtWizard

  // Navigation is a side effect and so waits until after the render. Replacing the route leaves no
  // entry behind the wizard to go back to.
  useEffect(() => {
    if (mustLeave) router.replace(PROFILE_WIZARD)
  }, [mustLeave])

  // The wizard reads the profile itself.
  if (verdict === 'unknown' && !isAtWizard) {
    return (
      <ThemedView style={styles.waiting}>
        <Waiting text="Loading user profile..." />
      </ThemedView>
    )
  }
  // With the tabs beneath a modal only the order receiver runs. With the tabs on top the location
  // notice joins it, and with a modal alone in the stack the clock pad does.
  const isSelling = verdict !== 'unknown' && !isWizardDue
  return (
    <RouteStack
      options={OPTIONS}
      layout={({ state, children }) => (
        <>
          {children}
          {isSelling && <BackgroundOrderReceiver />}
          {isSelling && state.routes.at(-1)?.name === '(tabs)' && <DeletedLocationNotice />}
          {isSelling && !state.routes.some(({ name }) => name === '(tabs)') && <LoneClockPad />}
        </>
      )}
    />
  )
}

/**
 * Unknown is kept apart from incomplete, so that a profile still being read does not send anybody
 * to the wizard.
 */
type Verdict = 'complete' | 'incomplete' | 'unknown'

function useProfileVerdict(): Verdict {
  const { user, session } = useAuth()
  const userId = session ? user?.id : undefined
  const stored = useUserProfile()
  const hasCompletedOnboarding = useHasCompletedOnboarding()
  const isOnboardingLoading = useIsOnboardingLoading()
  const isFounding = useIsFoundingBusiness()
  // The result carries the user it was read for, so that it is not taken for the next user's after
  // a change of account.
  const [found, setFound] = useState<{ userId: string; profile: BusinessProfile | null } | null>(null)

  // The event's other changes arrive with the stored profile.
  useEffect(
    () =>
      appEvents.on('profile_updated', ({ completedOnboarding }) => {
        if (completedOnboarding) useAppStore.getState().setHasCompletedOnboarding(true)
      }),
    [],
  )

  const isFree = !userId || hasCompletedOnboarding || isOnboardingLoading
  const mustRead = !isFree && !stored
  useEffect(() => {
    if (!mustRead || !userId) return
    // An answer that arrives after the user has changed or the gate has unmounted is dropped.
    let isCurrent = true
    void getProfile(userId).then((profile) => {
      if (isCurrent) setFound({ userId, profile })
    })
    return () => {
      isCurrent = false
    }
  }, [mustRead, userId])

  // The order matters: onboarding completed once, or being saved just now, outranks the founding
  // flag, and that flag outranks even a complete profile.
  if (isFree) return 'complete'
  if (isFounding) return 'incomplete'
  // Undefined means not read yet, null means read and not found. Only undefined leads to unknown;
  // null goes on to the completeness check.
  const profile = stored ?? (found?.userId === userId ? found?.profile : undefined)
  if (profile === undefined) return 'unknown'
  return isProfileComplete(profile) ? 'complete' : 'incomplete'
}

const styles = StyleSheet.create({ waiting: { flex: 1 } })
