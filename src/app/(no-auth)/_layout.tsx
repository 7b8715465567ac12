import { Stack } from 'expo-router'

/** What a link or a reload opens lies above the first screen: "back" leads there. */
export const unstable_settings = { initialRouteName: 'onboarding' }

/** The signed-out screens draw their own headers. */
export default function Layout() {
  return <Stack screenOptions={{ headerShown: false }} />
}
