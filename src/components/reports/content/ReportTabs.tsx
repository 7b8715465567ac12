/*
 * Offers the choice between the sales and the expenses report in two shapes, a segmented bar and a
 * side column. Both are controlled: the active tab comes in as a prop, a press only calls
 * onTabChange, and neither holds state. Both take their entries from tabsFor, so they offer the
 * same tabs for the same access flag.
 */
import { View } from 'react-native'

import type { Choice } from '@/components/ui/form/choice'
import { Segments } from '@/components/ui/form/Segments'
import { ScreenHeader } from '@/components/ui/screen/ScreenHeader'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { usePalette } from '@/hooks/theme/usePalette'
import type { ReportTab } from '@/types/report'

const TABS: Choice<ReportTab>[] = [
  { value: 'sales', label: 'Sales', icon: 'trending-up-outline' },
  { value: 'expenses', label: 'Expenses', icon: 'cash-outline' },
]

/**
 * Sales passes for everyone, while any other tab needs the flag: false leaves just Sales, true
 * gives both in the order of TABS.
 */
const tabsFor = (canAccessAllData: boolean) =>
  TABS.filter(({ value }) => value === 'sales' || canAccessAllData)

interface TabsProps {
  activeTab: ReportTab
  onTabChange: (tab: ReportTab) => void
  canAccessAllData: boolean
}

export function TabBar({ activeTab, onTabChange, canAccessAllData }: TabsProps) {
  return <Segments choices={tabsFor(canAccessAllData)} value={activeTab} onChange={onTabChange} />
}

export function Sidebar({ activeTab, onTabChange, canAccessAllData }: TabsProps) {
  const { borderColor } = usePalette()
  return (
    <View style={{ width: '18%', minWidth: 148, borderRightWidth: 1, borderColor }}>
      <ScreenHeader title="Reports" />
      <View role="tablist">
        {tabsFor(canAccessAllData).map(({ value, label }) => (
          <SettingRow
            key={value}
            title={label}
            accessibilityRole="tab"
            aria-selected={value === activeTab}
            isSelected={value === activeTab}
            onPress={() => onTabChange(value)}
          />
        ))}
      </View>
    </View>
  )
}
