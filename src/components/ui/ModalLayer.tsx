import { use, useLayoutEffect } from 'react'
import { Keyboard, Modal, Platform, StyleSheet, type ModalProps, type ViewStyle } from 'react-native'
import { GestureHandlerRootView } from 'react-native-gesture-handler'

import { useBackAction } from '@/hooks/useBackAction'

import { AboveKeyboard } from './AboveKeyboard'
import { Concealed, HasOverlays, Overlays, OwnLayer, useLayer } from './layers'

interface ModalLayerProps extends Pick<ModalProps, 'animationType' | 'children' | 'transparent' | 'visible'> {
  /** What a screen reader calls the dialog. */
  label?: string
  /** Android's Back, the browser's, and Escape. Without it they do nothing while the modal is shown. */
  onRequestClose?: () => void
  /** By default toasts lie in the middle. */
  toastPlace?: ViewStyle
}

/** What every modal of the kit is drawn in. */
export function ModalLayer({
  label,
  visible = true,
  children,
  onRequestClose,
  toastPlace,
  ...rest
}: ModalLayerProps) {
  const hasOverlays = use(HasOverlays)
  const isConcealed = use(Concealed)
  const layer = useLayer(visible && hasOverlays)
  // Android tells the modal itself of its Back.
  useBackAction(() => onRequestClose?.(), visible && Platform.OS === 'web')
  // On Android a field beneath the modal keeps the focus. It would take a scanner's keys, and the first tap on a list
  // would only end the typing there.
  useLayoutEffect(() => {
    if (visible && Platform.OS === 'android') Keyboard.dismiss()
  }, [visible])

  // In a browser, layers lie in the order in which they were first mounted, whenever they are shown: one
  // that is mounted only while it is shown lies above those that were open before it.
  if (Platform.OS === 'web' && !visible) return null

  return (
    <Modal
      transparent
      animationType="fade"
      statusBarTranslucent
      navigationBarTranslucent
      aria-label={label}
      visible={visible}
      onRequestClose={() => onRequestClose?.()}
      {...rest}
    >
      {/* Gestures do not reach a modal's window from the root of the app's. */}
      <GestureHandlerRootView
        aria-hidden={isConcealed}
        style={[styles.fill, isConcealed && styles.concealed]}
      >
        <AboveKeyboard>
          <OwnLayer value={layer}>{children}</OwnLayer>
        </AboveKeyboard>
        {hasOverlays && <Overlays layer={layer} toastPlace={toastPlace} />}
      </GestureHandlerRootView>
    </Modal>
  )
}

const styles = StyleSheet.create({ fill: { flex: 1 }, concealed: { opacity: 0, pointerEvents: 'none' } })
