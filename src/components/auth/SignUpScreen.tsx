/*
 * Shows the entry to registration: a button for signing up by email, a legal note and a link to
 * sign-in for those who have an account. It holds no state of its own; the auth hook tells when to
 * block both ways on, and the layout hook limits the column's width. Both ways push their screen,
 * so going back returns here.
 */
import { router } from 'expo-router'
import Animated from 'react-native-reanimated'

import { Label } from '@/components/ui/Label'
import { Column } from '@/components/ui/layout'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { Page, Screen } from '@/components/ui/screen/Screen'
import { ANIMATION_DURATION } from '@/constants/layout'
import { useAuthLayout } from '@/hooks/layout/useAuthLayout'
import { useAuth } from '@/hooks/useAuth'

import { authStyles, fadeInDown } from './auth-styles'
import { AuthButton } from './AuthButton'
import { WebsiteLink } from './WebsiteLink'

export function SignUpScreen() {
  // While this is true, neither the email button nor the sign-in link can be pressed; the legal
  // note is not affected.
  const { isLoading } = useAuth()
  const { contentMaxWidth: maxWidth } = useAuthLayout()
  // The three animated blocks start together, as no delay is set, and differ only in how long they
  // take to settle. The title is not animated.
  return (
    <Screen>
      <Page>
        <Column style={[authStyles.column, { maxWidth }]}>
          <Label accessibilityRole="header" kind="display" center style={authStyles.title}>
            Dunox
          </Label>
          <Animated.View style={fadeInDown(ANIMATION_DURATION.D3)}>
            <AuthButton
              icon="mail"
              text="Continue with Email"
              disabled={isLoading}
              onPress={() => router.push('/(no-auth)/sign-up-with-email')}
            />
          </Animated.View>
          <Animated.View style={fadeInDown(ANIMATION_DURATION.D6)}>
            <Label kind="caption" tone="muted" center>
              <WebsiteLink text="By registering, you agree to the Terms of Service and Privacy Policy." />
            </Label>
          </Animated.View>
          <Animated.View style={fadeInDown(ANIMATION_DURATION.D7)}>
            <PressableOpacity
              accessibilityRole="link"
              disabled={isLoading}
              onPress={() => router.push('/(no-auth)/sign-in')}
              style={authStyles.alreadyHaveAccount}
            >
              <Label tone="muted" center>
                Already have an account?{' '}
                <Label kind="strong" tone="primary">
                  Sign In
                </Label>
              </Label>
            </PressableOpacity>
          </Animated.View>
        </Column>
      </Page>
    </Screen>
  )
}
