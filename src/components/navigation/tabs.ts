import ArrowRightLeft from 'lucide-react-native/icons/arrow-right-left'
import Box from 'lucide-react-native/icons/box'
import ChartColumn from 'lucide-react-native/icons/chart-column'
import FileText from 'lucide-react-native/icons/file-text'
import LayoutGrid from 'lucide-react-native/icons/layout-grid'
import Menu from 'lucide-react-native/icons/menu'
import Settings from 'lucide-react-native/icons/settings'
import Users from 'lucide-react-native/icons/users'

import type { Entry } from './offer'

interface Tab extends Entry {
  title: string
  /** Where there is room for it. */
  tabletTitle?: string
  icon: typeof Box
  /** A phone has room for four: it reaches the others through "More". */
  tabletOnly?: boolean
}

export const TABS: Tab[] = [
  { route: '/(auth)/(tabs)', title: 'Checkout', icon: LayoutGrid },
  {
    route: '/(auth)/(tabs)/transactions',
    title: 'Trans.',
    tabletTitle: 'Transactions',
    icon: ArrowRightLeft,
  },
  { route: '/(auth)/(tabs)/items', title: 'Items', icon: Box },
  { route: '/(auth)/(tabs)/menu', title: 'More', icon: Menu },
  {
    route: '/(auth)/(tabs)/tickets',
    title: 'Tickets',
    icon: FileText,
    tabletOnly: true,
    restaurantOnly: true,
    offeredWith: 'pos',
  },
  {
    route: '/(auth)/(tabs)/reports',
    title: 'Reports',
    icon: ChartColumn,
    tabletOnly: true,
    offeredWith: 'reports',
  },
  { route: '/(auth)/(tabs)/customers', title: 'Customers', icon: Users, tabletOnly: true },
  {
    route: '/(auth)/(tabs)/settings',
    title: 'Settings',
    icon: Settings,
    tabletOnly: true,
    offeredWith: 'settings',
  },
]
