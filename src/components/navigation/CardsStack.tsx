import type { NativeStackNavigationOptions } from 'expo-router'

import { HeaderBack } from '@/components/ui/HeaderBack'
import { Fonts } from '@/constants/Fonts'

import { RouteStack } from './RouteStack'

const OPTIONS: Record<string, NativeStackNavigationOptions> = {
  admob: { title: 'Admob (Google)' },
  'social-sharing': { title: 'Share', presentation: 'modal' },
  // These draw their own header.
  'table-management': { headerShown: false },
  'manage-modifiers': { headerShown: false },
}

export const CardsStack = () => (
  <RouteStack
    common={{
      headerShown: true,
      headerTitleStyle: { fontFamily: Fonts.bold, fontSize: 17 },
      headerLeft: () => <HeaderBack />,
    }}
    options={OPTIONS}
  />
)
