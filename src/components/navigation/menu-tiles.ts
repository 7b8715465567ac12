import Bell from 'lucide-react-native/icons/bell'
import ChartColumn from 'lucide-react-native/icons/chart-column'
import CircleQuestionMark from 'lucide-react-native/icons/circle-question-mark'
import FileText from 'lucide-react-native/icons/file-text'
import MapPin from 'lucide-react-native/icons/map-pin'
import Scale from 'lucide-react-native/icons/scale'
import Settings from 'lucide-react-native/icons/settings'
import SlidersHorizontal from 'lucide-react-native/icons/sliders-horizontal'
import Table from 'lucide-react-native/icons/table-2'
import Tag from 'lucide-react-native/icons/tag'
import Users from 'lucide-react-native/icons/users'
import UsersRound from 'lucide-react-native/icons/users-round'
import Wallet from 'lucide-react-native/icons/wallet'

import type { Entry } from './offer'

/** The one without a route opens the locations, over the menu. */
export interface MenuTile extends Partial<Entry> {
  title: string
  icon: typeof Bell
  label?: string
  /** Shows how many notifications are unread. */
  countsUnread?: boolean
}

export const MENU_TILES: MenuTile[] = [
  { title: 'Tickets', icon: FileText, route: '/(auth)/(tabs)/tickets', restaurantOnly: true },
  { title: 'Reports', icon: ChartColumn, route: '/(auth)/(tabs)/reports' },
  { title: 'Reconciliation', icon: Scale, route: '/(auth)/(modals)/reconciliation' },
  { title: 'Tables', icon: Table, route: '/(auth)/(features)/table-management', restaurantOnly: true },
  {
    title: 'Modifiers',
    icon: SlidersHorizontal,
    route: '/(auth)/(features)/manage-modifiers',
    restaurantOnly: true,
  },
  { title: 'Items', icon: Tag, route: '/(auth)/(tabs)/items' },
  { title: 'Customers', icon: Users, route: '/(auth)/(tabs)/customers' },
  { title: 'Expense', icon: Wallet, route: '/(auth)/(tabs)/expense', label: 'Beta' },
  { title: 'Locations', icon: MapPin, offeredWith: 'settings' },
  { title: 'Teams', icon: UsersRound, route: '/(auth)/(tabs)/teams' },
  { title: 'Support', icon: CircleQuestionMark, route: '/(auth)/(tabs)/settings', offeredWith: 'settings' },
  { title: 'Notifications', icon: Bell, route: '/(auth)/(tabs)/notifications', countsUnread: true },
  { title: 'Settings', icon: Settings, route: '/(auth)/(tabs)/settings', offeredWith: 'settings' },
]
