import type { NativeStackNavigationOptions } from 'expo-router'

import { RouteStack } from '@/components/navigation/RouteStack'

const OPTIONS: Record<string, NativeStackNavigationOptions> = {
  index: { title: 'Settings' },
  theme: { title: 'Theme' },
  help: { title: 'Help' },
  'delete-account': { title: 'Delete Account', animation: 'slide_from_bottom' },
  notifications: { title: 'Notifications' },
  tickets: { title: 'Tickets' },
  'app-update': { title: 'App update' },
}

export const SettingsLayout = () => <RouteStack options={OPTIONS} />
