/*
 * Hands the email of the address to the password form, or undefined when there is none.
 */
import { useLocalSearchParams } from 'expo-router'

import { SignInPasswordScreen } from '@/components/auth/SignInPasswordScreen'

export default function SignInPassword() {
  const { email } = useLocalSearchParams<{ email?: string }>()
  return <SignInPasswordScreen email={email} />
}
