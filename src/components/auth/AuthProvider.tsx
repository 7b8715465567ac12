/*
 * Supplies the auth context with the signed-in session, the loading and error state, and the auth
 * operations. The keeper writes the session into this component's state through setSession, and
 * the operations are built on that same keeper. One effect starts the keeper and restores the
 * session, the other hands sign-in links that open the app to createSessionFromUrl.
 */
import type { Session } from '@supabase/supabase-js'
import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useState, type ReactNode } from 'react'

import { AuthContext } from '@/hooks/useAuth'
import { createSessionKeeper } from '@/services/app/session/keeper'
import { hasSupabaseAuthParams, isUsedLink } from '@/services/domain/auth/redirects'
import { onDeepLink } from '@/services/platform/device/deep-links'
import { useAuthStore } from '@/store/useAuthStore'

import { createAuthOperations, handleError, whileLoading } from '@/services/app/session/operations'

/** Holds who is signed in, for the whole app. */
export function AuthProvider({ children }: { children: ReactNode }) {
  const queryClient = useQueryClient()
  const [session, setSession] = useState<Session | null>(null)
  const [initialized, setInitialized] = useState(false)
  const [isNewUser, setIsNewUser] = useState(false)
  const [signInVersion, setSignInVersion] = useState(0)
  const [showPassword, setShowPassword] = useState(false)
  const isLoading = useAuthStore((state) => state.isLoading)
  const error = useAuthStore((state) => state.error)

  const [keeper] = useState(() => createSessionKeeper({ queryClient, show: setSession, report: handleError }))
  // The callback is made once, on the first render, so it counts up from the current version
  // instead of the 0 it would have captured.
  const [operations] = useState(() =>
    createAuthOperations(keeper, () => setSignInVersion((version) => version + 1)),
  )

  useEffect(() => {
    const { restored, stop } = keeper.start()
    // Until this turns true, a null session may only mean that restoring has not ended yet.
    void whileLoading(() => restored).then(() => setInitialized(true))
    return stop
  }, [keeper])

  useEffect(() => {
    const handled = new Set<string>()
    return onDeepLink((url) => {
      // The address is noted before the async call starts, so a link delivered twice in quick
      // succession is used once.
      if (handled.has(url) || !hasSupabaseAuthParams(url) || isUsedLink(url)) return
      handled.add(url)
      void operations.createSessionFromUrl(url)
    })
  }, [operations])

  return (
    <AuthContext
      value={{
        ...operations,
        user: session?.user ?? null,
        session,
        initialized,
        isAuthenticated: Boolean(session),
        isLoading,
        error,
        isNewUser,
        setIsNewUser,
        signInVersion,
        showPassword,
        handleShowPassword: () => setShowPassword((shown) => !shown),
        handleError,
      }}
    >
      {children}
    </AuthContext>
  )
}
