import ArrowRightLeft from 'lucide-react-native/icons/arrow-right-left'
import Box from 'lucide-react-native/icons/box'
import ChartColumn from 'lucide-react-native/icons/chart-column'
import FileText from 'lucide-react-native/icons/file-text'
import LayoutGrid from 'lucide-react-native/icons/layout-grid'
import Menu from 'lucide-react-native/icons/menu'
import Settings from 'lucide-react-native/icons/settings'
import Users from 'lucide-react-native/icons/users'

import type { Conditions } from './offer'

interface Tab extends Conditions {
  /** Of the route. The bar leaves out a tab whose route does not exist. */
  name: string
  title: string
  /** Where there is room for it. */
  tabletTitle?: string
  icon: typeof Box
  /** A phone has room for four: it reaches the others through "More". */
  tabletOnly?: boolean
}

export const TABS: Tab[] = [
  { name: 'index', title: 'Checkout', icon: LayoutGrid },
  { name: 'transactions', title: 'Trans.', tabletTitle: 'Transactions', icon: ArrowRightLeft },
  { name: 'items', title: 'Items', icon: Box, requiredPermission: 'inventory' },
  { name: 'menu', title: 'More', icon: Menu },
  {
    name: 'tickets',
    title: 'Tickets',
    icon: FileText,
    tabletOnly: true,
    restaurantOnly: true,
    requiredPermission: 'pos',
  },
  { name: 'reports', title: 'Reports', icon: ChartColumn, tabletOnly: true, requiredPermission: 'reports' },
  { name: 'customers', title: 'Customers', icon: Users, tabletOnly: true, requiredPermission: 'customers' },
  { name: 'settings', title: 'Settings', icon: Settings, tabletOnly: true, requiredPermission: 'settings' },
]
