import { useState } from 'react'

import { useAuth } from '@/hooks/useAuth'

/**
 * The one field of a sign-in step, under which all that goes wrong is told. `check` speaks up when the field is
 * left, and from then on while it is being mended.
 */
export function useSignInField(check: (text: string) => string, initialValue = '') {
  const { isLoading, setIsNewUser } = useAuth()
  const [value, setValue] = useState(initialValue)
  const [error, setError] = useState('')
  const [isSigningIn, setSigningIn] = useState(false)

  const validate = () => {
    const message = check(value)
    setError(message)
    return !message
  }

  return {
    value,
    isBusy: isLoading || isSigningIn,
    validate,
    inputProps: {
      value,
      error,
      onChangeText: (text: string) => {
        setValue(text)
        if (error) setError(check(text))
      },
      onBlur: validate,
    },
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
