import { Stack } from 'expo-router'

/** Beneath a screen opened by a link or a reload lies the first screen, for "back". */
export const unstable_settings = { initialRouteName: 'onboarding' }

/** The signed-out screens draw their own headers. */
export default function Layout() {
  return <Stack screenOptions={{ headerShown: false }} />
}
