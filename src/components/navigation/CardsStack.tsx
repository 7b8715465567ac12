import { Stack, type NativeStackNavigationOptions } from 'expo-router'

import { HeaderBack } from '@/components/ui/HeaderBack'

const OPTIONS: Record<string, NativeStackNavigationOptions> = {
  admob: { title: 'Admob (Google)' },
  'social-sharing': { title: 'Share', presentation: 'modal' },
  // These draw their own header.
  'table-management': { headerShown: false },
  'manage-modifiers': { headerShown: false },
}

export const CardsStack = () => (
  <Stack screenOptions={({ route }) => ({ headerLeft: () => <HeaderBack />, ...OPTIONS[route.name] })} />
)
