import { useAuth } from '@/hooks/useAuth'

import { AuthAction } from './AuthAction'
import { onward } from './onward'
import type { SignInField } from './useSignInField'

interface PasskeyActionProps {
  email?: string
  /** Tells what goes wrong. */
  field: SignInField
  height: number
  fontSize: number
  dimmed?: number
}

export function PasskeyAction({ email, field, ...look }: PasskeyActionProps) {
  const { createSessionFromUrl } = useAuth()
  const { signInWithPasskey } = onward
  if (!signInWithPasskey) return null
  const signIn = () => signInWithPasskey({ email, onCallbackUrl: createSessionFromUrl })
  const explain = (failure: unknown) => (failure as Error).message || 'Unable to sign in with passkey.'
  return (
    <AuthAction
      text="Sign in with passkey"
      look="outlined"
      disabled={field.isBusy}
      onPress={() => void field.attempt(signIn, explain)}
      {...look}
    />
  )
}
