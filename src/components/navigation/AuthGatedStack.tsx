import { router, Stack, useSegments } from 'expo-router'
import { useEffect, useState } from 'react'
import { ActivityIndicator, StyleSheet } from 'react-native'

import { ThemedView } from '@/components/ui/ThemedView'
import { useAuth } from '@/hooks/useAuth'
import { isProfileComplete } from '@/services/domain/profile-service/business-profile'
import { getProfile } from '@/services/domain/profile-service'
import { useHasCompletedOnboarding, useIsOnboardingLoading, useUserProfile } from '@/store/useAppStore'
import type { BusinessProfile } from '@/types/profile'

import { SCREENS } from '@/constants/screens'

const PROFILE_WIZARD = 'complete-profile'

/** What a signed-in user sees. A business without a complete profile gets the profile wizard first. */
export function AuthGatedStack() {
  const verdict = useProfileVerdict()
  const segments: string[] = useSegments()
  const mustLeave =
    verdict === 'incomplete' && SCREENS.includes(`/${PROFILE_WIZARD}`) && !segments.includes(PROFILE_WIZARD)

  useEffect(() => {
    if (mustLeave) router.replace(`/${PROFILE_WIZARD}`)
  }, [mustLeave])

  if (verdict === 'unknown') {
    return (
      <ThemedView style={styles.waiting}>
        <ActivityIndicator size="large" accessibilityLabel="Loading" />
      </ThemedView>
    )
  }
  return (
    <Stack
      screenOptions={({ route }) => ({
        headerShown: false,
        // Not a full-screen one: some of its dialogs let the screen below show through.
        ...(route.name === '(modals)' && {
          presentation: 'transparentModal',
          animation: 'slide_from_bottom',
        }),
      })}
    />
  )
}

type Verdict = 'complete' | 'incomplete' | 'unknown'

function useProfileVerdict(): Verdict {
  const { user, session } = useAuth()
  const userId = session ? user?.id : undefined
  const stored = useUserProfile()
  const hasCompletedOnboarding = useHasCompletedOnboarding()
  const isOnboardingLoading = useIsOnboardingLoading()
  const [found, setFound] = useState<{ userId: string; profile: BusinessProfile | null } | null>(null)

  const isFree = !userId || hasCompletedOnboarding || isOnboardingLoading
  const mustRead = !isFree && !stored
  useEffect(() => {
    if (!mustRead || !userId) return
    let isCurrent = true
    void getProfile(userId).then((profile) => {
      if (isCurrent) setFound({ userId, profile })
    })
    return () => {
      isCurrent = false
    }
  }, [mustRead, userId])

  if (isFree) return 'complete'
  const profile = stored ?? (found?.userId === userId ? found?.profile : undefined)
  if (profile === undefined) return 'unknown'
  return isProfileComplete(profile) ? 'complete' : 'incomplete'
}

const styles = StyleSheet.create({ waiting: { flex: 1, alignItems: 'center', justifyContent: 'center' } })
