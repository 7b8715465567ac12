/*
 * Passes RouteStack the options of two routes, admob and social-sharing: both get a header with a
 * bold title and the app's own back button, and social-sharing is also presented as a modal.
 */
import type { NativeStackNavigationOptions } from 'expo-router'

import { HeaderBack } from '@/components/ui/HeaderBack'
import { Fonts } from '@/constants/Fonts'

import { RouteStack } from './RouteStack'

const withHeader: NativeStackNavigationOptions = {
  headerShown: true,
  headerTitleStyle: { fontFamily: Fonts.bold, fontSize: 17 },
  headerLeft: () => <HeaderBack />,
}
const OPTIONS: Record<string, NativeStackNavigationOptions> = {
  admob: { ...withHeader, title: 'Admob (Google)' },
  'social-sharing': { ...withHeader, title: 'Share', presentation: 'modal' },
}

export const CardsStack = () => <RouteStack options={OPTIONS} />
