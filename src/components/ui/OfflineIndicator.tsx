import Ionicons from '@expo/vector-icons/Ionicons'
import { Pressable, StyleSheet, View, type StyleProp, type ViewStyle } from 'react-native'
import { SafeAreaView } from 'react-native-safe-area-context'
import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { Z_INDEX } from '@/constants/layout'
import { useThemeMode } from '@/store/app-state'

const CARD = {
  light: { background: '#fff', circle: '#f0f0f0', message: '#666' },
  dark: { background: '#222', circle: '#333', message: '#aaa' },
}

interface OfflineIndicatorProps {
  fullMessage?: boolean
  customMessage?: string
  onPress?: () => void
  style?: StyleProp<ViewStyle>
}

/** A card that says that the device is offline. When to show it is the caller's decision. */
export function OfflineIndicator({
  fullMessage = true,
  customMessage,
  onPress,
  style,
}: OfflineIndicatorProps) {
  const colors = CARD[useThemeMode()]
  return (
    <Pressable
      accessibilityRole={onPress ? 'button' : undefined}
      disabled={!onPress}
      onPress={onPress}
      style={({ pressed }) => [
        styles.card,
        { backgroundColor: colors.background },
        pressed && styles.pressed,
        style,
      ]}
    >
      <View style={[styles.circle, { backgroundColor: colors.circle }]}>
        <Ionicons name="cloud-offline" size={24} color={ORANGE} />
      </View>
      <View style={styles.texts}>
        <ThemedText style={styles.title}>{fullMessage ? "You're offline" : 'Offline'}</ThemedText>
        {fullMessage ? (
          <ThemedText style={[styles.message, { color: colors.message }]}>
            {customMessage || 'Connect to the internet to see the latest data'}
          </ThemedText>
        ) : null}
      </View>
    </Pressable>
  )
}

/** A red strip at the top of the screen, the status bar's area included. */
export function OfflineBar() {
  return (
    <SafeAreaView edges={['top']} style={styles.barArea}>
      <View style={styles.bar}>
        <ThemedText style={styles.barText}>No internet connection</ThemedText>
      </View>
    </SafeAreaView>
  )
}

const ORANGE = '#FF9500'
const RED = '#D30000'

const styles = StyleSheet.create({
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    padding: 16,
    margin: 16,
    borderRadius: 8,
    borderLeftWidth: 4,
    borderLeftColor: ORANGE,
    boxShadow: '0 2px 4px rgba(0, 0, 0, 0.1)',
  },
  pressed: { opacity: 0.7 },
  circle: {
    width: 40,
    height: 40,
    borderRadius: 20,
    marginRight: 16,
    alignItems: 'center',
    justifyContent: 'center',
  },
  texts: { flex: 1 },
  title: { marginBottom: 4, fontSize: 18, fontFamily: Fonts.bold },
  message: { fontSize: 14 },
  barArea: { backgroundColor: RED },
  bar: {
    height: 36,
    width: '100%',
    zIndex: Z_INDEX.top,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: RED,
  },
  barText: { color: '#ffffff', fontSize: 14, fontFamily: Fonts.semiBold },
})
