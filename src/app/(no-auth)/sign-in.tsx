import { useLocalSearchParams } from 'expo-router'

import { SignInScreen } from '@/components/auth/SignInScreen'

export default function SignIn() {
  const { email } = useLocalSearchParams<{ email?: string }>()
  // Another address takes the place of what was typed.
  return <SignInScreen key={email} email={email} />
}
