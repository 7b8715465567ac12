import { router, usePathname } from 'expo-router'
import Ionicons from '@expo/vector-icons/Ionicons'
import { StyleSheet, View } from 'react-native'

import { Button } from '@/components/ui/Button'
import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { usePalette } from '@/hooks/theme/usePalette'
import { usePosRuntimeDecision } from '@/store/usePosRuntimePolicyStore'

/** Covers the settings when the register has been offline for too long to be trusted with them. */
export function RestrictedOverlay() {
  const palette = usePalette()
  const { mode } = usePosRuntimeDecision()
  const isSettings = usePathname().includes('/settings')
  if (!isSettings || mode === 'online-verified' || mode === 'offline-full') return null

  return (
    <View role="alert" style={[styles.cover, { backgroundColor: palette.background }]}>
      <Ionicons aria-hidden name="cloud-offline-outline" size={56} color="#92400E" />
      <ThemedText style={styles.title}>This action requires server verification</ThemedText>
      <ThemedText style={styles.text}>
        Settings cannot be changed during restricted offline operation.
      </ThemedText>
      <Button onPress={() => router.replace('/')} bgColor={palette.text} height={52} style={styles.button}>
        <ThemedText style={[styles.buttonText, { color: palette.background }]}>Return to POS</ThemedText>
      </Button>
    </View>
  )
}

const styles = StyleSheet.create({
  cover: {
    ...StyleSheet.absoluteFill,
    zIndex: 9998,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 12,
    padding: 24,
  },
  title: { fontSize: 20, fontFamily: Fonts.bold, textAlign: 'center' },
  text: { fontSize: 16, textAlign: 'center' },
  button: { marginTop: 12, paddingHorizontal: 32 },
  buttonText: { fontSize: 16, fontFamily: Fonts.bold },
})
