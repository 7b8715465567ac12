/*
 * Takes the email and passes it on to the password screen, or offers a passkey instead. One field
 * object holds the text, its check and the busy state, and is shared with the passkey action, so
 * "Next" is blocked while the field is busy. A user who already has a session is sent to the start
 * route.
 */
import { Redirect, router } from 'expo-router'
import { View } from 'react-native'

import { Fonts } from '@/constants/Fonts'
import { SPACE } from '@/constants/layout'
import { useAuth } from '@/hooks/useAuth'
import { useAuthLayout } from '@/hooks/layout/useAuthLayout'

import { AuthAction } from './AuthAction'
import { AuthFormScreen } from './AuthFormScreen'
import { EmailField } from './fields'
import { PasskeyAction } from './PasskeyAction'
import { validateEmailOrPhone } from './sign-in-rules'
import { useSignInField } from './useSignInField'

/** The first step: who signs in. */
export function SignInScreen({ email: initialEmail }: { email?: string }) {
  const { session } = useAuth()
  const { buttonHeight, buttonFontSize } = useAuthLayout()
  const field = useSignInField(validateEmailOrPhone, initialEmail)
  const email = field.value

  const next = () => {
    // The submit key reaches this even while the button is disabled, so busy and invalid input are
    // stopped here as well.
    if (!field.isBusy && field.validate())
      router.push({ pathname: '/(no-auth)/sign-in-password', params: { email } })
  }

  // Stands after the hooks, which must run in the same order on each render.
  if (session) return <Redirect href="/" />
  return (
    <AuthFormScreen title="Sign in" titleStyle={{ fontFamily: Fonts.bold }} bottomInset={SPACE.xl}>
      <EmailField
        label="Email"
        {...field.inputProps}
        autoFocus
        returnKeyType="next"
        blurOnSubmit={false}
        onSubmitEditing={next}
      />
      <View style={{ gap: SPACE.lg }}>
        <AuthAction text="Next" dimmed={0.6} disabled={field.isBusy || !email.trim()} onPress={next} />
        <PasskeyAction
          email={email.trim() || undefined}
          field={field}
          height={buttonHeight - 8}
          fontSize={buttonFontSize - 2}
          dimmed={0.6}
        />
      </View>
    </AuthFormScreen>
  )
}
