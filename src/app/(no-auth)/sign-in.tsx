import { useLocalSearchParams } from 'expo-router'

import { SignInScreen } from '@/components/auth/SignInScreen'

export default function SignIn() {
  const { email } = useLocalSearchParams<{ email?: string }>()
  // A link with another address replaces what was typed.
  return <SignInScreen key={email} email={email} />
}
