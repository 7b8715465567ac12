/*
 * Passes on the email of the address, and starts the form afresh when it changes.
 */
import { useLocalSearchParams } from 'expo-router'

import { ForgotPassword } from '@/components/auth/ForgotPassword'

export default function ForgotPasswordRoute() {
  const { email } = useLocalSearchParams<{ email?: string }>()
  return <ForgotPassword key={email} email={email} />
}
