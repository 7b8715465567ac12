import { Stack } from 'expo-router'

/** The screens that mailed links and the passkey pages lead to. */
export default function CallbackLayout() {
  return <Stack screenOptions={{ headerShown: false, presentation: 'modal' }} />
}
