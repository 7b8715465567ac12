/*
 * Checks a mailed code and sends the user on: to the profile form after a sign-up, to the
 * new-password screen in a recovery. OTPScreen first rejects missing or unknown parameters, then
 * CodeForm does the work. Checking and resending both run through attempt, which allows one at a
 * time and shows failures in a dialog. A sign-up can also finish without a typed code, when the
 * user turns up signed in with the same email.
 */
import { router } from 'expo-router'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { ActivityIndicator, StyleSheet, View } from 'react-native'

import { ConfirmationDialog } from '@/components/ui/ConfirmationDialog'
import { Label } from '@/components/ui/Label'
import { Column } from '@/components/ui/layout'
import { BRAND_ACCENT } from '@/constants/Colors'
import { SPACE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'
import { useAuth } from '@/hooks/useAuth'
import { handleBack, showToast } from '@/services/domain/app-functions'
import { applyChosenPassword, isSigningUp, signInIfConfirmed } from '@/services/domain/auth/accounts'
import { type CodePurpose, requestCode } from '@/services/domain/auth/mailed-codes'
import { showAlert } from '@/services/platform/device/alert'

import { AuthAction } from './AuthAction'
import { AuthFormScreen } from './AuthFormScreen'
import { EMPTY_CODE } from './recovery/code'
import { CodeCells } from './recovery/CodeCells'
import { explainResendFailure, explainVerifyFailure } from './recovery/rules'
import { useCountdown } from './recovery/useCountdown'
import { TextLink } from './TextLink'

const RESEND_AFTER_SECONDS = 60

/** Takes the mailed code of a new account or of a recovery. */
export function OTPScreen({ email, type }: { email?: string; type?: string }) {
  // Route parameters are plain strings, so any type but these two becomes null and counts as
  // missing, just like an absent email.
  const purpose = type === 'signup' || type === 'recovery' ? type : null
  const isMissing = !email || !purpose
  useEffect(() => {
    if (!isMissing) return
    // The app's alert, not a dialog of this screen, which closes at once.
    showAlert('Verification Failed', 'Missing information. Please go back and try again.')
    handleBack()
  }, [isMissing])
  // A change of purpose or email gives a new key, which remounts the form with empty cells, a
  // fresh countdown and no old failure.
  return isMissing ? null : <CodeForm key={`${purpose}:${email}`} email={email} purpose={purpose} />
}

/**
 * Pads the seconds to two digits: 60 gives "1:00", 59 gives "0:59" and 5 gives "0:05".
 */
const formatWait = (seconds: number) => `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`

/** The sign-up goes on all the same: the code was right, and works only once. */
function tellPasswordUnsaved(error: unknown) {
  console.warn('[Auth] The chosen password was not saved:', error)
  showAlert('Password not saved', 'Use "Forgot password?" at your next sign-in to set it.')
}

function CodeForm({ email, purpose }: { email: string; purpose: CodePurpose }) {
  const { user, verifyCode, setIsNewUser } = useAuth()
  // The veil appends "99" to this colour as its alpha, 153 of 255 or 60 percent, so the palette
  // value has to be a six-digit hex colour.
  const { background } = usePalette()
  const wait = useCountdown(RESEND_AFTER_SECONDS)
  const [cells, setCells] = useState(EMPTY_CODE)
  const [isBusy, setBusy] = useState(false)
  const [failure, setFailure] = useState('')
  const [isCancelling, setCancelling] = useState(false)
  // One empty cell keeps the button disabled and makes handleValidateOtp do nothing, also when
  // CodeCells calls it.
  const isComplete = cells.every(Boolean)

  // Callers pass work that may reject and a function that words the error. The busy state ends on
  // success and failure alike.
  const attempt = (work: () => Promise<void>, explain: (error: unknown) => string) => {
    if (isBusy) return
    setBusy(true)
    work()
      .catch((error: unknown) => setFailure(explain(error)))
      .finally(() => setBusy(false))
  }

  // Both verify and followLink can reach foundBusiness for one sign-up. A ref changes at once,
  // without waiting for a render, so the second call sees it and returns.
  const isFounding = useRef(false)
  const foundBusiness = async () => {
    if (isFounding.current) return
    isFounding.current = true
    setIsNewUser(true)
    // The failure is caught on this call alone, so the toast and the move to the profile form
    // still follow.
    await applyChosenPassword(email).catch(tellPasswordUnsaved)
    showToast('Email verified successfully!')
    router.replace('/complete-profile')
  }

  // A sign-up code can fail because the account was already confirmed by the link. If
  // signInIfConfirmed then succeeds, verify ends quietly, and the effect below continues once the
  // user is there and the form is no longer busy. Otherwise the first error goes on to attempt.
  const verify = async () => {
    try {
      await verifyCode(email, cells.join(''), purpose)
    } catch (error) {
      if (purpose === 'signup' && (await signInIfConfirmed(email))) return
      throw error
    }
    if (purpose === 'signup') return foundBusiness()
    setIsNewUser(false)
    showToast('Email verified. Set your new password.')
    router.replace({ pathname: '/(no-auth)/reset-password', params: { email } })
  }

  // The user may have opened the mail's link instead of typing the code, even in another tab.
  const isSignedIn = user?.email === email && !isBusy
  // Being an effect event, this reads the current purpose and email, while the effect itself
  // reruns only when isSignedIn changes. In a recovery it does nothing.
  const followLink = useEffectEvent(() => {
    if (purpose === 'signup' && isSigningUp(email)) void foundBusiness()
  })
  useEffect(() => {
    if (isSignedIn) followLink()
  }, [isSignedIn])

  const handleValidateOtp = () => isComplete && attempt(verify, explainVerifyFailure)

  // An account that is already confirmed needs no new code, so it is signed in instead. The
  // countdown restarts only after the request succeeds, and a failed one leaves it as it was.
  const resend = async () => {
    if (purpose === 'signup' && (await signInIfConfirmed(email))) return
    await requestCode(email)
    wait.restart()
    showToast('A new One-Time Password has been sent to your email.')
  }

  // A sign-up returns to its own form by replacing this screen, so going back does not lead here
  // again.
  const cancel = () => {
    setCancelling(false)
    if (purpose === 'signup') router.replace('/(no-auth)/sign-up-with-email')
    else handleBack()
  }

  return (
    <>
      <AuthFormScreen
        title="Account Verification"
        subtitle="A One-Time Password has been sent to"
        backIcon="close"
        onBack={() => setCancelling(true)}
      >
        <Column gap="xl" style={styles.form}>
          <Label kind="heading" numberOfLines={2}>
            {email}
          </Label>
          <CodeCells cells={cells} onChange={setCells} onSubmit={handleValidateOtp} />
          <Column>
            <AuthAction
              text="Validate"
              busyText="Verifying code..."
              loading={isBusy}
              disabled={!isComplete}
              onPress={handleValidateOtp}
            />
            <TextLink
              isCentered
              text={`Resend One-Time Password${wait.left > 0 ? ` (${formatWait(wait.left)})` : ''}`}
              disabled={wait.left > 0 || isBusy}
              onPress={() => attempt(resend, explainResendFailure)}
            />
          </Column>
        </Column>
      </AuthFormScreen>
      {isBusy && (
        <View style={[styles.veil, { backgroundColor: `${background}99` }]}>
          <ActivityIndicator accessibilityLabel="Loading" size="large" color={BRAND_ACCENT} />
        </View>
      )}
      <ConfirmationDialog
        visible={Boolean(failure)}
        title="Verification Failed"
        description={failure}
        cancelText="Try Again"
        confirmText="OK"
        onCancel={() => setFailure('')}
        onConfirm={() => setFailure('')}
      />
      <ConfirmationDialog
        visible={isCancelling}
        title="Cancel Verification"
        description="Are you sure you want to cancel the account verification? You'll need to start the verification process again."
        cancelText="Continue Verifying"
        confirmText="Yes, Cancel"
        confirmButtonStyle="destructive"
        onCancel={() => setCancelling(false)}
        onConfirm={cancel}
      />
    </>
  )
}

const styles = StyleSheet.create({
  // The address ends the sentence above it.
  form: { marginTop: -SPACE.lg },
  veil: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center' },
})
