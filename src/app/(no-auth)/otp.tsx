/*
 * Hands the email and type of the address to the code screen; either may be missing.
 */
import { useLocalSearchParams } from 'expo-router'

import { OTPScreen } from '@/components/auth/OTPScreen'

export default function OneTimeCode() {
  const { email, type } = useLocalSearchParams<{ email?: string; type?: string }>()
  return <OTPScreen email={email} type={type} />
}
