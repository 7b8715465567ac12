/*
 * Asks for the password and signs in with it. `submit` checks the field and hands
 * `signInOrConfirm` to `field.attempt`, together with a function that words a failure for this
 * email. An account whose email is unconfirmed has its sign-up resumed and goes to the code screen
 * instead. After a plain successful sign-in, nothing here navigates.
 */
import { router } from 'expo-router'
import { StyleSheet, TextInput, View } from 'react-native'

import { ThemedText } from '@/components/ui/ThemedText'
import { SPACE } from '@/constants/layout'
import { useAuth } from '@/hooks/useAuth'
import { useAuthLayout } from '@/hooks/layout/useAuthLayout'
import { useIsShown } from '@/hooks/useIsShown'
import { normalizeEmail, resumeSignUp } from '@/services/domain/auth/accounts'
import { codeOf } from '@/utils/errors'

import { MUTED } from './auth-styles'
import { AuthAction } from './AuthAction'
import { AuthFormScreen } from './AuthFormScreen'
import { PasswordField } from './fields'
import { PasskeyAction } from './PasskeyAction'
import { explainFailure, validatePassword } from './sign-in-rules'
import { TextLink } from './TextLink'
import { useSignInField } from './useSignInField'

/** The second step: the password for the address typed in the first. */
export function SignInPasswordScreen({ email = '' }: { email?: string }) {
  const { signIn } = useAuth()
  const { bodyFontSize, buttonHeight, buttonFontSize } = useAuthLayout()
  const field = useSignInField(validatePassword)
  const { isBusy, value: password } = field
  // A password of spaces only counts as blank, but any other is passed on untrimmed, since spaces
  // can be part of it.
  const isBlank = !password.trim()
  const isShown = useIsShown()

  // `dismissTo` goes back to the sign-in screen already in the stack instead of stacking another,
  // and the parameter hands the address back to it.
  const changeEmail = () => router.dismissTo({ pathname: '/(no-auth)/sign-in', params: { email } })
  /** If the sign-up code was never entered, the user has to enter it first. */
  const signInOrConfirm = async () => {
    try {
      await signIn(email, password)
    } catch (failure) {
      // Other failures are thrown on, so that `field.attempt` deals with them; only this code
      // means that the sign-up still has to be finished.
      if (codeOf(failure) !== 'email_not_confirmed') throw failure
      const address = normalizeEmail(email)
      await resumeSignUp(address, password)
      // The user may have left during the two requests; without this check the code screen would
      // open over wherever they are now.
      if (isShown()) router.push({ pathname: '/(no-auth)/otp', params: { email: address, type: 'signup' } })
    }
  }
  const submit = () => {
    // The keyboard's submit key calls this too, so the button's disabled state is not enough to
    // stop a second or blank submission.
    if (isBusy || !field.validate() || isBlank) return
    void field.attempt(signInOrConfirm, (failure) => explainFailure(failure, email))
  }

  // The header button is 8 lower than the usual one but never under 40: a height of 56 gives 48,
  // and 44 gives 40 rather than 36.
  return (
    <AuthFormScreen
      title="Welcome back"
      onBack={changeEmail}
      bottomInset={SPACE.xl}
      headerRight={
        <AuthAction
          text="Sign in"
          loading={isBusy}
          disabled={isBlank}
          onPress={submit}
          height={Math.max(40, buttonHeight - 8)}
          fontSize={buttonFontSize - 2}
          style={styles.signIn}
        />
      }
    >
      <View style={styles.account}>
        <ThemedText {...MUTED} numberOfLines={1} style={[styles.email, { fontSize: bodyFontSize }]}>
          {email}
        </ThemedText>
        <TextLink text="Change" accessibilityLabel="Change email" onPress={changeEmail} />
      </View>
      {/* Password managers file a password under the account in the field before it. */}
      <TextInput value={email} readOnly autoComplete="username" style={styles.hidden} />
      <PasswordField
        label="Password"
        {...field.inputProps}
        autoFocus
        autoComplete="current-password"
        returnKeyType="go"
        blurOnSubmit={false}
        onSubmitEditing={submit}
      />
      <View style={styles.others}>
        <TextLink
          text="Forgot password?"
          style={styles.forgot}
          onPress={() => router.push({ pathname: '/(no-auth)/forgot-password', params: { email } })}
        />
        <PasskeyAction email={email} field={field} height={buttonHeight} fontSize={buttonFontSize - 1} />
      </View>
    </AuthFormScreen>
  )
}

const styles = StyleSheet.create({
  // Wide enough to keep its size when the spinner takes the place of the label.
  signIn: { minWidth: 100, paddingHorizontal: 18 },
  account: { flexDirection: 'row', alignItems: 'center', gap: 8, marginTop: -12, marginBottom: 8 },
  email: { flexShrink: 1 },
  hidden: { display: 'none' },
  forgot: { alignSelf: 'flex-start' },
  others: { gap: SPACE.lg },
})
