import { router, useLocalSearchParams } from 'expo-router'
import { useEffect, useEffectEvent } from 'react'

import { Waiting } from '@/components/ui/list/QueryView'
import { Screen } from '@/components/ui/screen/Screen'
import { SALE_SCREEN } from '@/constants/routes'
import { useAuth } from '@/hooks/useAuth'
import { createAuthRedirectUrl, getAuthParamsFromUrl } from '@/services/domain/auth/redirects'
import { useAuthStore } from '@/store/useAuthStore'

/** The router passes the part behind "#" as a parameter of that name. */
function buildCallbackUrl({ '#': fragment, ...params }: Record<string, string | string[]>): string {
  const single = Object.entries(params).filter(
    (param): param is [string, string] => typeof param[1] === 'string',
  )
  return `${createAuthRedirectUrl()}?${new URLSearchParams(single)}#${fragment ?? ''}`
}

/** Where a confirmation link, a sign-in link or a passkey page leads. */
export function Verify() {
  const { initialized, createSessionFromUrl, setIsNewUser } = useAuth()
  const url = buildCallbackUrl(useLocalSearchParams())

  const findDestination = useEffectEvent(async () => {
    const params = getAuthParamsFromUrl(url)
    const hasCredentials = params.get('code') || (params.get('access_token') && params.get('refresh_token'))
    if (hasCredentials && (await createSessionFromUrl(url)) && params.get('type') === 'signup') {
      setIsNewUser(true)
      return '/complete-profile'
    }
    return useAuthStore.getState().user ? SALE_SCREEN : '/(no-auth)/sign-in'
  })

  useEffect(() => {
    if (!initialized) return
    let isCurrent = true
    const frame = requestAnimationFrame(async () => {
      const destination = await findDestination()
      // Not `replace`: if a register is open beneath, that would open a second one.
      if (isCurrent) router.dismissTo(destination)
    })
    return () => {
      isCurrent = false
      cancelAnimationFrame(frame)
    }
  }, [initialized, url])

  return (
    <Screen>
      <Waiting text="Verifying..." />
    </Screen>
  )
}
