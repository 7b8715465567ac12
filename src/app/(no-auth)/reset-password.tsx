/*
 * Hands the email of the address to the reset form, or undefined when there is none.
 */
import { useLocalSearchParams } from 'expo-router'

import { ResetPasswordScreen } from '@/components/auth/ResetPasswordScreen'

export default function ResetPassword() {
  const { email } = useLocalSearchParams<{ email?: string }>()
  return <ResetPasswordScreen email={email} />
}
