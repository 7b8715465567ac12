/*
 * Lets a user who is in password recovery choose a new password. The outer screen decides what to
 * show: nothing without an email, the form while the recovery lasts, otherwise a redirect to
 * sign-in. The form checks the fields as the user types, changes the password on submit and then
 * gives way to the sign-in screen, as Cancel also does.
 */
import { Redirect, router } from 'expo-router'
import { useEffect, useState } from 'react'

import { Button } from '@/components/ui/Button'
import { Column } from '@/components/ui/layout'
import { handleBack, showFailure, showToast } from '@/services/domain/app-functions'
import { changePassword, PASSWORD_CHANGED } from '@/services/domain/auth/accounts'
import { reasonOf } from '@/utils/errors'

import { AuthAction } from './AuthAction'
import { AuthFormScreen } from './AuthFormScreen'
import { PasswordField } from './fields'
import { validateConfirmation, validateNewPassword } from './recovery/rules'
import { useRecoveryUntilClosed } from './recovery/useRecoveryUntilClosed'
import { useCheckedField } from './useCheckedField'

const SIGN_IN = '/(no-auth)/sign-in'

/** The new password after a recovery code. */
export function ResetPasswordScreen({ email }: { email?: string }) {
  const isRecovering = useRecoveryUntilClosed()
  // The message and the step back run in an effect, because navigation must not happen during
  // rendering.
  useEffect(() => {
    if (email) return
    showFailure('Missing email information. Please go back and try again.')
    handleBack()
  }, [email])

  if (!email) return null
  return isRecovering ? <PasswordForm email={email} /> : <Redirect href={SIGN_IN} />
}

function PasswordForm({ email }: { email: string }) {
  const password = useCheckedField(validateNewPassword)
  const confirmation = useCheckedField((text) => validateConfirmation(text, password.value))
  const [isBusy, setBusy] = useState(false)

  // `password.value` still holds the old text here, so the confirmation is compared with `text`.
  // If both fields match and the password is then changed to another valid one, the mismatch shows
  // at once. While the password itself is invalid, the confirmation keeps its previous message.
  const enterPassword = (text: string) => {
    const complaint = validateNewPassword(text)
    password.setValue(text)
    password.setError(complaint)
    if (!complaint) confirmation.setError(validateConfirmation(confirmation.value, text))
  }
  const enterConfirmation = (text: string) => {
    confirmation.setValue(text)
    confirmation.setError(validateConfirmation(text, password.value))
  }

  const handleResetPassword = async () => {
    // The array runs both checks before looking at the results, so both fields can show their
    // message; `&&` would stop at the first. The busy test is needed here because the keyboard's
    // submit key does not go through the button.
    if (isBusy || [password.validate(), confirmation.validate()].includes(false)) return
    setBusy(true)
    try {
      await changePassword(password.value)
      showToast(PASSWORD_CHANGED, true)
      router.replace(SIGN_IN)
    } catch (failure) {
      showFailure(`Error updating password: ${reasonOf(failure)}`)
    }
    setBusy(false)
  }

  return (
    <AuthFormScreen title="Set a new password" subtitle={`Create a new password for ${email}`}>
      <PasswordField label="New Password" {...password.inputProps} onChangeText={enterPassword} />
      <PasswordField
        label="Confirm New Password"
        {...confirmation.inputProps}
        onChangeText={enterConfirmation}
        returnKeyType="go"
        onSubmitEditing={() => void handleResetPassword()}
      />
      <Column>
        <AuthAction text="Set New Password" loading={isBusy} onPress={() => void handleResetPassword()} />
        <Button label="Cancel" variant="text" disabled={isBusy} onPress={() => router.replace(SIGN_IN)} />
      </Column>
    </AuthFormScreen>
  )
}
