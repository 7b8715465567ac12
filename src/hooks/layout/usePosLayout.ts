/*
 * Joins the window's size and insets with one of two fixed sets of metrics, chosen by
 * `useIsTablet`, so the set can change while the window is resized.
 */
import { useWindowDimensions } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'

import { useIsTablet } from '@/hooks/layout/useIsTablet'

/**
 * Spread into both sets, so these three are there whichever one is chosen; `tabBarHeight` is the
 * one that applies.
 */
const BAR = { mobileTabBarHeight: 56, tabletTabBarHeight: 65, sidebarWidth: 78 }

const TABLET = {
  ...BAR,
  categoryTabsPerRow: 5,
  categoryCardHeight: 52,
  gridCardWidth: 160,
  gridCardHeight: 100,
  gridGap: 12,
  gridHorizontalPadding: 0,
  tabBarHeight: BAR.tabletTabBarHeight,
  tabBarIconSize: 24,
  tabBarLabelFontSize: 16,
  tabBarLabelPosition: 'beside-icon',
  tabBarPosition: 'left',
} as const

/**
 * `gridCardWidth` is present but undefined, so callers can read it from either set.
 */
const PHONE = {
  ...BAR,
  categoryTabsPerRow: 3,
  categoryCardHeight: 44,
  gridCardWidth: undefined,
  gridCardHeight: 88,
  gridGap: 8,
  gridHorizontalPadding: 8,
  tabBarHeight: BAR.mobileTabBarHeight,
  tabBarIconSize: 22,
  tabBarLabelFontSize: 11,
  tabBarLabelPosition: 'below-icon',
  tabBarPosition: 'bottom',
} as const

/** Metrics of the tab bar, the sale screen and the other tab screens. */
export function usePosLayout() {
  const { width, height } = useWindowDimensions()
  const insets = useSafeAreaInsets()
  const isTablet = useIsTablet()
  return { isTablet, width, height, insets, ...(isTablet ? TABLET : PHONE) }
}
