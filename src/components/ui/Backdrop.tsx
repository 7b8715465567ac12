import type { ReactNode } from 'react'
import { StyleSheet, View, type StyleProp, type ViewStyle } from 'react-native'

import { useMeantPress } from './meant-press'

interface BackdropProps {
  color: string
  onPress?: () => void
  style?: StyleProp<ViewStyle>
  children?: ReactNode
}

/**
 * Dims what lies behind a card and takes the presses beside it. Not a button: the card's own controls do the
 * same for a keyboard or a screen reader, and a dialog should not open with its backdrop focused.
 */
export function Backdrop({ color, onPress, style, children }: BackdropProps) {
  const ifMeant = useMeantPress()
  return (
    <View
      testID="backdrop"
      onStartShouldSetResponder={() => onPress !== undefined}
      onResponderRelease={(event) => onPress && ifMeant(event, onPress)}
      style={[StyleSheet.absoluteFill, { backgroundColor: color }, style]}
    >
      {children}
    </View>
  )
}
