import { ScrollView, StyleSheet, View } from 'react-native'

import { Chips } from '@/components/ui/Chips'
import { Icon } from '@/components/ui/Icon'
import { Column } from '@/components/ui/layout'
import { ScreenHeader } from '@/components/ui/screen/ScreenHeader'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { usePalette } from '@/hooks/theme/usePalette'

import { SUB_TABS, type SubTab } from './sub-tabs'

interface NavigationProps {
  activeTab: SubTab
  onTabChange: (tab: SubTab) => void
}

export function Sidebar({ activeTab, onTabChange }: NavigationProps) {
  const { borderColor } = usePalette()
  return (
    <View style={[styles.sidebar, { borderColor }]}>
      <ScreenHeader title="Inventory" />
      <ScrollView keyboardShouldPersistTaps="handled" role="tablist">
        {SUB_TABS.map(({ value, label, icon }) => (
          <SettingRow
            key={value}
            accessibilityRole="tab"
            aria-selected={value === activeTab}
            isSelected={value === activeTab}
            tone={value === activeTab ? 'primary' : 'plain'}
            title={label}
            icon={icon}
            trailing={false}
            onPress={() => onTabChange(value)}
          />
        ))}
      </ScrollView>
    </View>
  )
}

export function PillBar({ activeTab, onTabChange }: NavigationProps) {
  const choices = SUB_TABS.map((tab) => ({
    ...tab,
    leading: <Icon name={tab.icon} size={18} tone={tab.value === activeTab ? 'onPrimary' : 'muted'} />,
  }))
  return (
    <View>
      <ScreenHeader title="Inventory" />
      <Column padding="sm">
        <Chips choices={choices} value={activeTab} onChange={onTabChange} />
      </Column>
    </View>
  )
}

const styles = StyleSheet.create({ sidebar: { width: '25%', maxWidth: 300, borderRightWidth: 1 } })
