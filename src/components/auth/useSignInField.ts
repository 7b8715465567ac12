import { useState } from 'react'

import { useAuth } from '@/hooks/useAuth'

import { useCheckedField } from './useCheckedField'

/** The only field of a sign-in step. All errors of the step are shown below it. */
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
      // Somebody may have left a sign-up here unfinished. Its wizard is not for the next user.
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
