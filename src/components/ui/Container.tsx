import { usePathname, useSegments } from 'expo-router'
import type { ReactNode } from 'react'
import type { StyleProp, ViewStyle } from 'react-native'
import { SafeAreaView, type Edges } from 'react-native-safe-area-context'

const TAB_BAR_ROOM = 90
const GROUPS_WITHOUT_TAB_BAR = ['(no-auth)', '(modals)']
const PATHS_WITHOUT_TAB_BAR = ['/hardware', '/callback', '/complete-profile']

interface ContainerProps {
  children?: ReactNode
  style?: StyleProp<ViewStyle>
  edges?: Edges
  bgColor?: string
  noBottomPadding?: boolean
}

/** Keeps a screen inside the safe area and clear of the tab bar. */
export function Container({ children, style, edges, bgColor, noBottomPadding = false }: ContainerProps) {
  const groups: string[] = useSegments()
  const path = usePathname()
  const hasTabBar =
    !GROUPS_WITHOUT_TAB_BAR.some((group) => groups.includes(group)) &&
    !PATHS_WITHOUT_TAB_BAR.some((part) => path.includes(part))

  return (
    <SafeAreaView
      edges={edges}
      style={[
        { flex: 1 },
        hasTabBar && !noBottomPadding && { paddingBottom: TAB_BAR_ROOM },
        style,
        bgColor ? { backgroundColor: bgColor } : null,
      ]}
    >
      {children}
    </SafeAreaView>
  )
}
