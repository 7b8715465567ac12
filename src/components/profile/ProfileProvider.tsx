import { useCallback, useEffect, useRef, useState, type ReactNode } from 'react'

import { useAuth } from '@/hooks/useAuth'
import { ProfileContext } from '@/hooks/useProfile'
import { getProfile, type ProfileChanges, updateProfile } from '@/services/domain/profile-service'
import { appEvents } from '@/services/platform/events'
import { useAppStore, useProfileLoadingStatus, useUserProfile } from '@/store/useAppStore'

/** Keeps the business profile in the app store up to date and offers it to the screens. */
export function ProfileProvider({ children }: { children: ReactNode }) {
  const { user, initialized } = useAuth()
  const userId = user?.id
  const profile = useUserProfile()
  const status = useProfileLoadingStatus()
  const [isStarted, setStarted] = useState(false)

  const currentUserId = useRef<string>(undefined)
  useEffect(() => {
    currentUserId.current = userId
  }, [userId])

  const refreshProfile = useCallback(async () => {
    const { setUserProfile, setProfileLoadingStatus } = useAppStore.getState()
    if (!userId) return setUserProfile(null)
    setProfileLoadingStatus('loading')
    const found = await getProfile(userId)
    // By now the register may be somebody else's, with another business and currency.
    if (currentUserId.current !== userId) return
    setUserProfile(found)
    setProfileLoadingStatus('success')
  }, [userId])

  useEffect(() => {
    const stop = appEvents.on('app_initialization_complete', () => setStarted(true))
    return () => {
      stop()
      setStarted(false)
    }
  }, [userId])

  // The start-up usually brings the profile itself.
  const isMissing = Boolean(userId) && initialized && isStarted && status === 'idle'
  useEffect(() => {
    if (!isMissing) return
    console.log('[ProfileProvider] Loading initial profile data for user:', userId)
    void refreshProfile()
  }, [isMissing, refreshProfile, userId])

  useEffect(
    () =>
      appEvents.on('profile_updated', ({ profile: saved, completedOnboarding, onboardingLoading }) => {
        const { setUserProfile } = useAppStore.getState()
        if (!completedOnboarding && !onboardingLoading) {
          if (userId) void refreshProfile()
        } else if (saved) setUserProfile(saved)
      }),
    [refreshProfile, userId],
  )

  async function updateUserProfile(changes: ProfileChanges): Promise<boolean> {
    if (!userId || !(await updateProfile(userId, changes))) return false
    await refreshProfile()
    appEvents.emit('profile_updated', { timestamp: Date.now() })
    return true
  }

  return (
    <ProfileContext
      value={{
        profile,
        loading: status === 'loading' || status === 'idle',
        refreshProfile,
        updateUserProfile,
      }}
    >
      {children}
    </ProfileContext>
  )
}
