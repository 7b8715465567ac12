/*
 * Registers an account with email and password. `handleSignUp` validates, sends the request and
 * gives the outcome to `follow`, which shows the dialog for a taken address, opens the code screen
 * or reports the result. From the dialog the user can go to sign-in or have a reset link sent.
 * Registration and reset share `isSending`, so the form counts as busy during either.
 */
import { router } from 'expo-router'
import { useState } from 'react'

import { useAuth } from '@/hooks/useAuth'
import { useIsShown } from '@/hooks/useIsShown'
import { showFailure, showToast } from '@/services/domain/app-functions'
import {
  normalizeEmail,
  registerAccount,
  type Registration,
  sendPasswordReset,
} from '@/services/domain/auth/accounts'
import { AUTH_NEW_PASSWORD_CALLBACK_PATH, createAuthRedirectUrl } from '@/services/domain/auth/redirects'
import { reasonOf } from '@/utils/errors'

import { AuthAction } from './AuthAction'
import { AuthFormScreen } from './AuthFormScreen'
import { EmailField, PasswordField } from './fields'
import { AgreementRow } from './sign-up/AgreementRow'
import { ExistingAccountDialog } from './sign-up/ExistingAccountDialog'
import { explainRefusal, isFilledIn, validateEmail, validatePassword } from './sign-up/rules'
import { useCheckedField } from './useCheckedField'

export function SignUpWithEmail() {
  const { isLoading } = useAuth()
  const fields = { email: useCheckedField(validateEmail), password: useCheckedField(validatePassword) }
  const [isAgreed, setAgreed] = useState(false)
  const [isSending, setSending] = useState(false)
  const isShown = useIsShown()
  // Null keeps the dialog closed; an address opens it and is what its actions work with.
  const [takenEmail, setTakenEmail] = useState<string | null>(null)
  const isBusy = isLoading || isSending
  const isReady = isAgreed && isFilledIn(fields.email.value, fields.password.value)

  const follow = (registration: Registration, email: string) => {
    if (registration === 'exists') {
      setTakenEmail(email)
      fields.email.setError('This email is already registered. Please sign in or reset your password.')
    } else if (registration === 'needs-code') {
      // The request may finish after the user has left, and the code screen should not open then.
      if (isShown()) router.push({ pathname: '/(no-auth)/otp', params: { email, type: 'signup' } })
    } else if (registration === 'signed-in') {
      showToast('Your account has been created successfully!')
    } else {
      showFailure('Account creation completed but there was an unexpected response. Please try signing in.')
    }
  }

  const handleSignUp = async () => {
    // Both `validate` calls run before `includes` looks at the results, so each field can show its
    // message. `isReady` is tested here too because the password field's submit key does not go
    // through the button.
    if (isBusy || [fields.email.validate(), fields.password.validate(), isReady].includes(false)) return
    setSending(true)
    const email = normalizeEmail(fields.email.value)
    try {
      follow(await registerAccount(email, fields.password.value), email)
    } catch (failure) {
      // A refusal tied to a field is shown at that field; one without a field becomes a general
      // message.
      const { field, text } = explainRefusal(failure)
      if (field) fields[field].setError(text)
      else showFailure(text)
    }
    setSending(false)
  }

  const handlePasswordResetConfirm = async (email: string) => {
    // The dialog closes before the request. `email` came in as an argument, so clearing the state
    // does not lose the address.
    setTakenEmail(null)
    setSending(true)
    const { success, error } = await sendPasswordReset(
      email,
      createAuthRedirectUrl(AUTH_NEW_PASSWORD_CALLBACK_PATH),
    )
    if (success) showToast(`We've sent a password reset link to ${email}. Please check your email.`)
    else showFailure(reasonOf(error, 'Failed to send reset email. Please try again.'))
    setSending(false)
  }

  return (
    <AuthFormScreen
      title="Create a Zolva account"
      subtitle="Sign up to manage your sales, inventory, and business library seamlessly."
    >
      <EmailField label="Email" {...fields.email.inputProps} />
      <PasswordField
        label="Password"
        {...fields.password.inputProps}
        onSubmitEditing={() => void handleSignUp()}
      />
      <AgreementRow isAgreed={isAgreed} onToggle={() => setAgreed(!isAgreed)} />
      <AuthAction
        text="Create account"
        busyText="Creating account..."
        loading={isBusy}
        disabled={!isReady}
        onPress={() => void handleSignUp()}
      />
      {takenEmail && (
        <ExistingAccountDialog
          email={takenEmail}
          onSignIn={() => {
            // `takenEmail` keeps its value inside this render's handler, so the address is still
            // there for the next line.
            setTakenEmail(null)
            router.push({ pathname: '/(no-auth)/sign-in', params: { email: takenEmail } })
          }}
          onSendResetLink={() => void handlePasswordResetConfirm(takenEmail)}
          onClose={() => setTakenEmail(null)}
        />
      )}
    </AuthFormScreen>
  )
}
