import { useSegments } from 'expo-router'
import { use, type ReactNode } from 'react'
import { type ScrollViewProps, StyleSheet } from 'react-native'
import { SafeAreaView } from 'react-native-safe-area-context'

import { KeyboardScrollView } from '@/components/ui/form/KeyboardScrollView'
import { OwnLayer } from '@/components/ui/layers'
import { SPACE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'

import { ScreenHeader, type ScreenHeaderProps } from './ScreenHeader'

/** The frame of a route: safe area, ground and, with a title, its header. */
export function Screen({ title, children, ...header }: Partial<ScreenHeaderProps> & { children: ReactNode }) {
  const { background } = usePalette()
  // The tabs keep clear of the lower edge themselves, but not for a modal that one of them has opened.
  const isModal = use(OwnLayer) !== undefined
  const isTab = (useSegments() as string[]).includes('(tabs)') && !isModal
  return (
    <SafeAreaView
      edges={isTab ? ['top', 'right'] : undefined}
      style={[styles.screen, { backgroundColor: background }]}
    >
      {title !== undefined && <ScreenHeader title={title} {...header} />}
      {children}
    </SafeAreaView>
  )
}

interface PageProps extends Pick<ScrollViewProps, 'refreshControl'> {
  wide?: boolean
  children: ReactNode
}

/** Sections or fields one below the other. It scrolls, and is no wider than reads well unless it is `wide`. */
export function Page({ wide, refreshControl, children }: PageProps) {
  return (
    <KeyboardScrollView
      refreshControl={refreshControl}
      contentContainerStyle={[styles.page, !wide && styles.narrow]}
    >
      {children}
    </KeyboardScrollView>
  )
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  page: { gap: SPACE.lg, padding: SPACE.lg },
  narrow: { width: '100%', maxWidth: 760, alignSelf: 'center' },
})
