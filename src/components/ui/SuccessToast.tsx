import Ionicons from '@expo/vector-icons/Ionicons'
import { StyleSheet, View } from 'react-native'
import Animated from 'react-native-reanimated'
import { slideUp } from '@/components/ui/motion'
import { ThemedText } from '@/components/ui/ThemedText'
import { useTimeout } from '@/hooks/useTimeout'

interface SuccessToastProps {
  visible: boolean
  message: string
  /** Called when the time is up. Without it the toast stays until the caller hides it. */
  onHide?: () => void
  duration?: number
}

/** It lies over items that are being tapped: every tap goes through it, so it has no cross to close it. */
export function SuccessToast({ visible, message, onHide, duration = 3000 }: SuccessToastProps) {
  useTimeout(() => onHide?.(), visible ? duration : null)
  if (!visible) return null

  return (
    <Animated.View style={[styles.place, slideUp(250)]}>
      <View role="status" aria-live="polite" style={styles.strip}>
        <Ionicons name="checkmark-circle" size={18} color="#34C759" />
        <ThemedText style={styles.message}>{message}</ThemedText>
      </View>
    </Animated.View>
  )
}

const styles = StyleSheet.create({
  place: {
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: 40,
    zIndex: 9999,
    alignItems: 'center',
    pointerEvents: 'none',
  },
  strip: {
    minWidth: '50%',
    maxWidth: '90%',
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 16,
    paddingVertical: 20,
    borderRadius: 5,
    backgroundColor: '#000000',
  },
  message: { flexShrink: 1, marginLeft: 8, color: '#FFFFFF', fontSize: 16 },
})
