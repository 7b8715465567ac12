import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { SafeAreaView } from 'react-native-safe-area-context'

import { Backdrop } from '@/components/ui/Backdrop'
import { ModalLayer } from '@/components/ui/ModalLayer'
import { SPACE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'

import { ScreenHeader, type ScreenHeaderProps } from './ScreenHeader'

export const MENU_WIDTH = 280

interface SideDrawerProps extends Omit<ScreenHeaderProps, 'onBack'> {
  visible?: boolean
  onClose: () => unknown
  /** Narrow, and at the left edge. */
  isMenu?: boolean
  footer?: ReactNode
  children: ReactNode
}

/** A panel at the right edge; on a phone it takes the whole width. */
export function SideDrawer({ visible = true, isMenu, footer, children, ...header }: SideDrawerProps) {
  const { modalBackdrop, modalSurface } = usePalette()
  return (
    <ModalLayer visible={visible} onRequestClose={header.onClose} label={header.title}>
      <Backdrop color={modalBackdrop} onPress={header.onClose} />
      <SafeAreaView
        accessibilityViewIsModal
        style={[styles.panel, isMenu && styles.menu, { backgroundColor: modalSurface }]}
      >
        <ScreenHeader {...header} />
        <View style={styles.body}>{children}</View>
        {footer ? <Footer>{footer}</Footer> : null}
      </SafeAreaView>
    </ModalLayer>
  )
}

/** Holds the buttons under a drawer's or a screen's content, no wider than a page. */
export function Footer({ children }: { children: ReactNode }) {
  return (
    <View style={[styles.footer, { borderColor: usePalette().borderColor }]}>
      <View style={styles.buttons}>{children}</View>
    </View>
  )
}

const styles = StyleSheet.create({
  panel: { flex: 1, width: '100%', maxWidth: 440, alignSelf: 'flex-end' },
  menu: { maxWidth: MENU_WIDTH, alignSelf: 'flex-start' },
  body: { flex: 1 },
  buttons: { gap: SPACE.sm, width: '100%', maxWidth: 728, alignSelf: 'center' },
  footer: { paddingHorizontal: SPACE.lg, paddingVertical: SPACE.md, borderTopWidth: 1 },
})
