import { router, useSegments } from 'expo-router'
import { useEffect, useEffectEvent, useRef } from 'react'

import { useAuth } from '@/hooks/useAuth'
import { isDeviceOnline } from '@/services/platform/online'
import { findStoredSession } from '@/services/platform/stored-session'
import { useHasCompletedOnboarding } from '@/store/useAppStore'
import { pause } from '@/utils/time'

import { findLanding } from './landing'

const SETTLE_MS = 100

/** Sends each user, and whoever has signed out, once to where they belong. */
export function useLanding(isReady: boolean): void {
  const { session, isNewUser } = useAuth()
  const hasCompletedOnboarding = useHasCompletedOnboarding()
  const isNewOwner = isNewUser && !hasCompletedOnboarding
  const [group, screen]: string[] = useSegments()
  const userId = session?.user.id ?? null
  const landedUser = useRef<string | null>(undefined)

  const land = useEffectEvent(async (isOnline: boolean) => {
    const path = findLanding({
      group: group ?? '',
      screen,
      hasSession: userId !== null,
      isNewOwner,
      isOnline,
    })
    // The app may lose sight of a session for a moment, which is no reason to leave.
    const isStillSignedIn = path !== null && userId === null && (await findStoredSession()) !== null
    if (path && !isStillSignedIn) router.replace(path)
  })

  useEffect(() => {
    // A link, or the browser's "back", can lead into the register after a sign-out, and out of it after a sign-in.
    const isMisplaced = group === (userId === null ? '(auth)' : '(no-auth)')
    if (!isReady || !group || (landedUser.current === userId && !isMisplaced)) return
    let isOvertaken = false
    const decide = async () => {
      try {
        const isOnline = await isDeviceOnline()
        await pause(SETTLE_MS)
        if (isOvertaken) return
        landedUser.current = userId
        await land(isOnline)
      } catch (error) {
        landedUser.current = undefined
        console.error('Error during routing:', error)
      }
    }
    const frame = requestAnimationFrame(() => void decide())
    return () => {
      isOvertaken = true
      cancelAnimationFrame(frame)
    }
  }, [isReady, group, userId, isNewOwner])
}
