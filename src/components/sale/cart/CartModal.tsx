import type { ReactNode } from 'react'
import { StyleSheet } from 'react-native'
import { GestureHandlerRootView } from 'react-native-gesture-handler'
import { SafeAreaView } from 'react-native-safe-area-context'

import { ModalLayer } from '@/components/ui/ModalLayer'
import { RISE } from '@/components/ui/motion'
import { usePalette } from '@/hooks/theme/usePalette'

interface CartModalProps {
  visible: boolean
  onClose: () => void
  children: ReactNode
}

export function CartModal({ visible, onClose, children }: CartModalProps) {
  const { background } = usePalette()
  return (
    <ModalLayer visible={visible} onRequestClose={onClose} label="Cart" animationType={RISE}>
      {/* A modal is a window of its own, without the gestures of the one below. */}
      <GestureHandlerRootView style={styles.fill}>
        <SafeAreaView style={[styles.fill, { backgroundColor: background }]}>{children}</SafeAreaView>
      </GestureHandlerRootView>
    </ModalLayer>
  )
}

const styles = StyleSheet.create({ fill: { flex: 1 } })
