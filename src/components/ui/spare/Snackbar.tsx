/*
 * Shows a short message in a dark bar above the bottom safe area, with an icon for its kind, an
 * optional action and a close button. Visibility belongs to the owner: the timer and the close
 * button both end in `onDismiss`, and the bar goes when `visible` comes back false. Its colours
 * are fixed and do not follow the theme.
 */
import Ionicons from '@expo/vector-icons/Ionicons'
import { Pressable, StyleSheet } from 'react-native'
import Animated from 'react-native-reanimated'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { slideUp } from '@/components/ui/motion'
import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { useTimeout } from '@/hooks/useTimeout'

/**
 * The names of the kinds come from here: a new entry extends `SnackbarType` by itself.
 */
const KINDS = {
  info: { glyph: 'information-circle', color: '#2196F3' },
  success: { glyph: 'checkmark-circle', color: '#4CAF50' },
  error: { glyph: 'alert-circle', color: '#F44336' },
  warning: { glyph: 'warning', color: '#FF9800' },
} as const

export type SnackbarType = keyof typeof KINDS

export interface SnackbarAction {
  /**
   * Drawn in capitals, whatever its case.
   */
  label: string
  onPress: () => void
}

interface SnackbarProps {
  visible: boolean
  message: string
  type?: SnackbarType
  /** Its press leaves the bar up. */
  action?: SnackbarAction
  /** Milliseconds; 0 keeps the bar until it is dismissed. */
  duration?: number
  /**
   * Without it neither the timer nor the close button has an effect on the bar.
   */
  onDismiss?: () => void
}

export function Snackbar({
  visible,
  message,
  type = 'info',
  action,
  duration = 4000,
  onDismiss,
}: SnackbarProps) {
  const insets = useSafeAreaInsets()
  // Must stay above the early return, because hooks have to run in the same order on every render.
  // A hidden bar, or a duration of 0, passes null in place of a delay.
  useTimeout(() => onDismiss?.(), visible && duration > 0 ? duration : null)
  if (!visible) return null

  // The fallback covers a `type` that is no known kind at run time, for instance from untyped
  // data; reading `glyph` of undefined would throw.
  const { glyph, color } = KINDS[type] ?? KINDS.info
  return (
    <Animated.View
      role="status"
      aria-live="polite"
      style={[styles.bar, { bottom: insets.bottom + 16 }, slideUp(300)]}
    >
      <Ionicons name={glyph} size={20} color={color} style={styles.glyph} />
      <ThemedText style={styles.message}>{message}</ThemedText>
      {action ? (
        <Pressable
          accessibilityRole="button"
          hitSlop={8}
          onPress={action.onPress}
          style={({ pressed }) => [styles.action, pressed && styles.pressed]}
        >
          <ThemedText style={styles.actionText}>{action.label.toUpperCase()}</ThemedText>
        </Pressable>
      ) : null}
      <Pressable
        accessibilityRole="button"
        accessibilityLabel="Close"
        hitSlop={12}
        onPress={onDismiss}
        style={({ pressed }) => [styles.close, pressed && styles.pressed]}
      >
        <Ionicons name="close" size={18} color="#FFFFFF" />
      </Pressable>
    </Animated.View>
  )
}

/**
 * `bar` is placed within its parent, 16 from each side; with a bottom inset of 34 it sits 50 above
 * the parent's lower edge. `message` takes the free width, so long text wraps and does not push
 * the buttons out.
 */
const styles = StyleSheet.create({
  bar: {
    position: 'absolute',
    left: 16,
    right: 16,
    zIndex: 9999,
    minHeight: 48,
    flexDirection: 'row',
    alignItems: 'center',
    paddingVertical: 14,
    paddingHorizontal: 16,
    borderRadius: 8,
    backgroundColor: '#323232',
    boxShadow: '0 4px 8px rgba(0, 0, 0, 0.3)',
  },
  glyph: { marginRight: 12 },
  message: { flex: 1, color: '#FFFFFF', fontSize: 14, lineHeight: 20 },
  action: { marginLeft: 8, paddingVertical: 4, paddingHorizontal: 8 },
  actionText: { color: '#4CAF50', fontSize: 14, fontFamily: Fonts.semiBold },
  close: { marginLeft: 8, padding: 4 },
  pressed: { opacity: 0.8 },
})
