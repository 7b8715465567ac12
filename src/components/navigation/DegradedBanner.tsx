import { StyleSheet } from 'react-native'

import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { useRecoveryStore } from '@/store/useRecoveryStore'

export function DegradedBanner() {
  const { degraded, retrying, message } = useRecoveryStore()
  if (!degraded) return null
  return (
    <ThemedText role="status" style={styles.banner}>
      {retrying
        ? 'Using cached data — reconnecting in the background'
        : message || 'Using verified cached data'}
    </ThemedText>
  )
}

const styles = StyleSheet.create({
  banner: {
    paddingHorizontal: 16,
    paddingVertical: 6,
    fontSize: 13,
    fontFamily: Fonts.bold,
    textAlign: 'center',
    color: '#ffffff',
    backgroundColor: '#92400E',
  },
})
