/*
 * Draws a close icon in the text colour, for a header, and hands its press to `handleBack`.
 */
import Ionicons from '@expo/vector-icons/Ionicons'
import { StyleSheet } from 'react-native'

import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { TOUCH_SIZE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'
import { handleBack } from '@/services/domain/app-functions'

export function HeaderClose() {
  const { text } = usePalette()
  return (
    <PressableOpacity accessibilityLabel="Close" onPress={handleBack} style={styles.button}>
      <Ionicons aria-hidden name="close" size={24} color={text} />
    </PressableOpacity>
  )
}

/**
 * The pressable area comes from `TOUCH_SIZE`, not from the icon, which is centred in it.
 */
const styles = StyleSheet.create({
  button: { width: TOUCH_SIZE, height: TOUCH_SIZE, alignItems: 'center', justifyContent: 'center' },
})
