/*
 * Shows one of three things: a waiting state while auth work runs, the form for a new password
 * during a recovery, or a dead-link message otherwise. The form validates the password, saves it
 * through the auth context and then goes back. Showing and hiding the text also runs through that
 * context.
 */
import { AboveKeyboard } from '@/components/ui/AboveKeyboard'
import { BrandLogo } from '@/components/ui/BrandLogo'
import { Label } from '@/components/ui/Label'
import { Column } from '@/components/ui/layout'
import { Waiting } from '@/components/ui/list/QueryView'
import { Page, Screen } from '@/components/ui/screen/Screen'
import { useAuthLayout } from '@/hooks/layout/useAuthLayout'
import { useTheme } from '@/hooks/theme/useTheme'
import { useAuth } from '@/hooks/useAuth'
import { handleBack } from '@/services/domain/app-functions'

import { authStyles } from './auth-styles'
import { AuthAction } from './AuthAction'
import { PasswordField } from './fields'
import { validateLinkPassword } from './recovery/rules'
import { useRecoveryUntilClosed } from './recovery/useRecoveryUntilClosed'
import { useCheckedField } from './useCheckedField'

/** Where a mailed reset link leads. The auth provider turns the link into the session. */
export function NewPassword() {
  // Checked before isRecovering, so a link still being turned into a session does not show up as
  // dead. PasswordForm is unmounted while this is true, and state held inside it is dropped.
  const { isLoading } = useAuth()
  const isRecovering = useRecoveryUntilClosed()
  const { contentMaxWidth: maxWidth } = useAuthLayout()
  const { theme } = useTheme()
  return (
    <Screen>
      {isLoading ? (
        <Waiting />
      ) : (
        <AboveKeyboard>
          <Page>
            <Column gap="xl" style={[authStyles.column, { maxWidth }]}>
              <BrandLogo variant={theme.dark ? 'white' : 'dark'} />
              {isRecovering ? <PasswordForm /> : <DeadLink />}
            </Column>
          </Page>
        </AboveKeyboard>
      )}
    </Screen>
  )
}

function DeadLink() {
  return (
    <>
      <Label accessibilityRole="header" kind="display">
        Oops! Page not found
      </Label>
      <AuthAction text="Go to home screen" look="outlined" onPress={handleBack} />
    </>
  )
}

function PasswordForm() {
  // The flag is used the other way round here: false leaves the text readable with an open lock,
  // and a press on the icon makes it true, which hides the text and closes the lock.
  const { setNewPassword, showPassword, handleShowPassword } = useAuth()
  const field = useCheckedField(validateLinkPassword)
  // The password is typed only once, so it starts visible: here the switch hides it.
  const isHidden = showPassword

  // An invalid password stops here, before anything is sent. handleBack waits for setNewPassword
  // to resolve, and a rejection skips it.
  const send = async () => {
    if (!field.validate()) return
    await setNewPassword(field.value)
    handleBack()
  }

  return (
    <>
      <Column gap="sm">
        <Label accessibilityRole="header" kind="display">
          Reset Password
        </Label>
        <Label tone="muted">Enter your new password</Label>
      </Column>
      <Column gap={0}>
        <PasswordField
          placeholder="Your password"
          {...field.inputProps}
          secureTextEntry={isHidden}
          rightIcon={isHidden ? 'lock-closed-outline' : 'lock-open-outline'}
          onRightIconPress={handleShowPassword}
          returnKeyType="send"
          onSubmitEditing={() => void send()}
        />
        <AuthAction text="Send" onPress={send} />
      </Column>
    </>
  )
}
