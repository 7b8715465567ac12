/*
 * Offers passkey sign-in as an outlined button. The attempt runs through the field passed in,
 * whose busy state also disables the button and which receives the wording for a failure. The
 * session itself comes from createSessionFromUrl, handed over as the callback for the URL.
 */
import { useAuth } from '@/hooks/useAuth'
import { signInWithPasskey } from '@/services/domain/auth/passkeys'
import { reasonOf } from '@/utils/errors'

import { AuthAction } from './AuthAction'
import type { SignInField } from './useSignInField'

interface PasskeyActionProps {
  email?: string
  /** Shows what goes wrong. */
  field: SignInField
  height: number
  fontSize: number
  dimmed?: number
}

export function PasskeyAction({ email, field, ...look }: PasskeyActionProps) {
  const { createSessionFromUrl } = useAuth()
  const signIn = () => signInWithPasskey({ email, onCallbackUrl: createSessionFromUrl })
  const explain = (failure: unknown) => reasonOf(failure, 'Unable to sign in with passkey.')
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
