import { type ComponentType, useState } from 'react'
import { useWindowDimensions } from 'react-native'

import { CategoriesTab } from '@/components/categories/CategoriesTab'
import { DepartmentsTab } from '@/components/departments/DepartmentsTab'
import { DiscountScreen } from '@/components/discounts/DiscountScreen'
import { Column } from '@/components/ui/layout'
import { Screen } from '@/components/ui/screen/Screen'
import { UnitsTab } from '@/components/units/UnitsTab'
import { useCurrentLocation } from '@/store/useLocationStore'

import { PillBar, Sidebar } from './frame/navigation'
import type { SubTab } from './frame/sub-tabs'
import { ItemsTab } from './ItemsTab'

/** By the window, not the device: an upright small tablet has no room for the sidebar. */
const SIDEBAR_MIN_WIDTH = 768

const SCREENS: Record<SubTab, ComponentType> = {
  items: ItemsTab,
  categories: CategoriesTab,
  departments: DepartmentsTab,
  discounts: DiscountScreen,
  units: UnitsTab,
}

/** The inventory. Its content keeps its place in both layouts, so that turning the device closes no form. */
export function Items() {
  const [activeTab, setActiveTab] = useState<SubTab>('items')
  const isWide = useWindowDimensions().width >= SIDEBAR_MIN_WIDTH
  const Navigation = isWide ? Sidebar : PillBar
  const Content = SCREENS[activeTab]
  // After a switch of location, a record left open would be saved there.
  const locationId = useCurrentLocation()?.id
  return (
    <Screen>
      <Column fill gap={0} style={{ flexDirection: isWide ? 'row' : 'column' }}>
        <Navigation activeTab={activeTab} onTabChange={setActiveTab} />
        <Column fill gap={0}>
          <Content key={locationId} />
        </Column>
      </Column>
    </Screen>
  )
}
