/*
 * Lets the user type an email address and asks for a recovery code to be mailed to it. The
 * keyboard's send key and the button both run send, which checks the field, requests the code and
 * then opens the code screen with the address and the type "recovery". A failure is shown at the
 * field.
 */
import { router } from 'expo-router'
import { useState } from 'react'

import { Column } from '@/components/ui/layout'
import { useIsShown } from '@/hooks/useIsShown'
import { showToast } from '@/services/domain/app-functions'
import { requestCode } from '@/services/domain/auth/mailed-codes'
import { messageOf } from '@/utils/errors'

import { AuthAction } from './AuthAction'
import { AuthFormScreen } from './AuthFormScreen'
import { EmailField } from './fields'
import { explainRequestFailure, validateInput } from './recovery/rules'
import { TextLink } from './TextLink'
import { useCheckedField } from './useCheckedField'

/** Asks for the mail with a recovery code. */
export function ForgotPassword({ email: initialEmail }: { email?: string }) {
  const field = useCheckedField(validateInput, initialEmail)
  const email = field.value
  const [isBusy, setBusy] = useState(false)
  const isShown = useIsShown()

  const send = async () => {
    // The keyboard can still submit while a request runs, so the busy check belongs here and not
    // only on the button.
    if (isBusy || !field.validate()) return
    setBusy(true)
    try {
      await requestCode(email)
      showToast('A verification code has been sent to your email address.')
      // The user may have left during the request, and must not be pulled to the code screen then.
      // The email is the one held when send was called, even if the field was edited since.
      if (isShown()) router.push({ pathname: '/(no-auth)/otp', params: { email, type: 'recovery' } })
    } catch (failure) {
      console.warn('OTP Error:', messageOf(failure))
      field.setError(explainRequestFailure(failure))
    }
    setBusy(false)
  }

  return (
    <AuthFormScreen title="Reset your password" subtitle="Enter the email address you used to register with.">
      <EmailField
        label="Email"
        {...field.inputProps}
        onChangeText={(text) => {
          field.setValue(text)
          field.setError('')
        }}
        returnKeyType="send"
        blurOnSubmit={false}
        onSubmitEditing={() => void send()}
      />
      <Column>
        <AuthAction
          text="Send instructions"
          busyText="Sending instructions..."
          loading={isBusy}
          disabled={!email.trim()}
          onPress={() => void send()}
        />
        <TextLink
          isCentered
          text="Forgot or lost your email?"
          onPress={() => showToast("Please contact support if you can't remember your email.")}
        />
      </Column>
    </AuthFormScreen>
  )
}
