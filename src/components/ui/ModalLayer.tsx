import { KeyboardAvoidingView, Modal, Platform, StyleSheet, type ModalProps } from 'react-native'

interface ModalLayerProps extends Pick<
  ModalProps,
  'animationType' | 'children' | 'onRequestClose' | 'transparent' | 'visible'
> {
  /** What a screen reader calls the dialog. */
  label?: string
}

/** What every modal of the kit is drawn in. Escape in a browser is the system back action. */
export function ModalLayer({ label, visible, children, ...rest }: ModalLayerProps) {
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
      {...rest}
    >
      {/* A window that reaches under the system bars is no longer resized when the keyboard opens. */}
      <KeyboardAvoidingView behavior="padding" style={styles.fill}>
        {children}
      </KeyboardAvoidingView>
    </Modal>
  )
}

const styles = StyleSheet.create({ fill: { flex: 1 } })
