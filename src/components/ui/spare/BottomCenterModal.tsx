/*
 * Shows its children in a card near the bottom of the screen, centred from side to side, above a
 * dimming backdrop. It keeps no state: a press on the backdrop or a close request only calls
 * `onClose`, and the card stays until the owner turns `visible` false.
 */
import { StatusBar } from 'expo-status-bar'
import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { Backdrop } from '@/components/ui/Backdrop'
import { ModalLayer } from '@/components/ui/ModalLayer'
import { usePalette } from '@/hooks/theme/usePalette'

interface BottomCenterModalProps {
  visible: boolean
  onClose: () => void
  children?: ReactNode
  /** The card's width itself, not a bound. */
  maxWidth?: number
  /**
   * Left out, the card is as tall as its content.
   */
  modalHeight?: number
  backdropOpacity?: number
}

export function BottomCenterModal({
  visible,
  onClose,
  children,
  maxWidth = 460,
  modalHeight,
  backdropOpacity = 0.6,
}: BottomCenterModalProps) {
  const { background } = usePalette()
  return (
    <ModalLayer visible={visible} onRequestClose={onClose}>
      <StatusBar style="light" />
      <Backdrop color={`rgba(0,0,0,${backdropOpacity})`} onPress={onClose} />
      <View style={styles.room}>
        <View
          accessibilityViewIsModal
          style={[styles.card, { width: maxWidth, height: modalHeight, backgroundColor: background }]}
        >
          {children}
        </View>
      </View>
    </ModalLayer>
  )
}

/**
 * `room` fills the screen above the backdrop, so it needs `box-none`: presses beside the card fall
 * through to the backdrop.
 */
const styles = StyleSheet.create({
  room: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'flex-end',
    paddingBottom: 80,
    pointerEvents: 'box-none',
  },
  card: {
    padding: 10,
    borderRadius: 10,
    overflow: 'hidden',
    boxShadow: '0 4px 8px rgba(0, 0, 0, 0.25)',
  },
})
