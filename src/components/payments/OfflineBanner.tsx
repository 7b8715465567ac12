import Ionicons from '@expo/vector-icons/Ionicons'
import { StyleSheet, View } from 'react-native'

import { ThemedText } from '@/components/ui/ThemedText'

const ORANGE = '#FF9500'

export function OfflineBanner({ message }: { message: string }) {
  return (
    <View role="status" style={styles.banner}>
      <Ionicons name="cloud-offline-outline" size={22} color={ORANGE} />
      <ThemedText style={styles.message}>{message}</ThemedText>
    </View>
  )
}

const styles = StyleSheet.create({
  banner: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    margin: 12,
    paddingHorizontal: 14,
    paddingVertical: 12,
    borderRadius: 12,
    borderCurve: 'continuous',
    backgroundColor: `${ORANGE}26`,
  },
  message: { flex: 1, fontSize: 14, lineHeight: 19 },
})
