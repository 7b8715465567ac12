import type { BottomTabBarProps } from 'expo-router/js-tabs'
import type { ReactNode } from 'react'
import { ScrollView, StyleSheet, View } from 'react-native'

import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { pathIn, SALE_SCREEN } from '@/constants/routes'
import { usePalette } from '@/hooks/theme/usePalette'
import { usePosLayout } from '@/hooks/layout/usePosLayout'
import { notifyPosActivity } from '@/services/platform/pos-activity'

import { isOffered, useOperator } from './offer'
import { TABS } from './tabs'
import { useOwnPlace } from './useOwnPlace'

interface TabBarProps extends Pick<BottomTabBarProps, 'state' | 'navigation'> {
  /** At the end of the bar, apart from the tabs. */
  clockButton: ReactNode
}

/** A rail at the left of a tablet, a bar at the bottom of a phone. */
export function TabBar({ state, navigation, clockButton }: TabBarProps) {
  const palette = usePalette()
  const operator = useOperator()
  const { isTablet, insets, ...layout } = usePosLayout()
  const paths = state.routes.map(({ name }) => pathIn(SALE_SCREEN, name))
  useOwnPlace(paths[state.index]!, operator)

  const tabs = TABS.filter((tab) => (isTablet || !tab.tabletOnly) && isOffered(tab, operator)).map(
    ({ route: path, title, tabletTitle = title, icon: Icon }) => {
      const index = paths.indexOf(path)
      const route = state.routes[index]
      if (!route) return null
      const isActive = index === state.index
      const color = isActive ? palette.primaryText : palette.mutedText
      const open = () => {
        notifyPosActivity()
        // On this event, the stack of an open tab goes back to its first screen.
        const event = navigation.emit({ type: 'tabPress', target: route.key, canPreventDefault: true })
        if (!isActive && !event.defaultPrevented) navigation.navigate(route.name, route.params)
      }
      return (
        <PressableOpacity
          key={path}
          accessibilityRole="tab"
          accessibilityLabel={isTablet ? tabletTitle : title}
          aria-selected={isActive}
          onPress={open}
          style={isTablet ? styles.railTab : styles.barTab}
        >
          <Icon size={layout.tabBarIconSize} color={color} />
          {isTablet ? null : (
            <ThemedText
              numberOfLines={1}
              style={[styles.label, { color, fontSize: layout.tabBarLabelFontSize }]}
            >
              {title}
            </ThemedText>
          )}
        </PressableOpacity>
      )
    },
  )

  const colors = { backgroundColor: palette.background, borderColor: palette.borderColor }
  if (!isTablet) {
    return (
      <View style={[styles.bar, colors, { height: layout.tabBarHeight + insets.bottom }]}>
        <View role="tablist" style={[styles.barTabs, { paddingBottom: insets.bottom }]}>
          {tabs}
        </View>
        {clockButton}
      </View>
    )
  }
  return (
    <View
      style={[
        styles.rail,
        colors,
        {
          width: layout.sidebarWidth + insets.left,
          paddingLeft: insets.left,
          paddingBottom: insets.bottom + 8,
        },
      ]}
    >
      <ScrollView
        role="tablist"
        keyboardShouldPersistTaps="handled"
        showsVerticalScrollIndicator={false}
        contentContainerStyle={styles.railTabs}
      >
        {tabs}
      </ScrollView>
      {clockButton}
    </View>
  )
}

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', borderTopWidth: StyleSheet.hairlineWidth },
  barTabs: { flex: 4, flexDirection: 'row' },
  barTab: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 3 },
  label: { fontFamily: Fonts.bold },
  rail: { borderRightWidth: StyleSheet.hairlineWidth },
  railTabs: { gap: 4, paddingVertical: 8 },
  railTab: { height: 56, alignItems: 'center', justifyContent: 'center' },
})
