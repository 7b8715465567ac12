import { useState } from 'react'

import { useAuth } from '@/hooks/useAuth'

import { useCheckedField } from './useCheckedField'

/** The one field of a sign-in step, under which all that goes wrong is told. */
export function useSignInField(check: (text: string) => string, initialValue = '') {
  const { isLoading, setIsNewUser } = useAuth()
  const field = useCheckedField(check, initialValue)
  const { setError } = field
  const [isSigningIn, setSigningIn] = useState(false)

  return {
    ...field,
    isBusy: isLoading || isSigningIn,
    async attempt(signIn: () => Promise<unknown>, explain: (failure: unknown) => string | Promise<string>) {
      setError('')
      setSigningIn(true)
      // Left over when somebody signed up here and went away: the wizard is not for who comes next.
      setIsNewUser(false)
      try {
        await signIn()
      } catch (failure) {
        setError(await explain(failure))
      }
      setSigningIn(false)
    },
  }
}

export type SignInField = ReturnType<typeof useSignInField>
