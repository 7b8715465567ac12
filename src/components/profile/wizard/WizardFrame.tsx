import { LinearGradient } from 'expo-linear-gradient'
import { StatusBar } from 'expo-status-bar'
import type { ReactNode } from 'react'
import { Image, StyleSheet, View } from 'react-native'
import { SafeAreaView } from 'react-native-safe-area-context'

import { AboveKeyboard } from '@/components/ui/AboveKeyboard'
import { BRAND_ACCENT, Colors } from '@/constants/Colors'
import { FixedPalette } from '@/hooks/theme/usePalette'

const PALETTE = {
  ...Colors.dark,
  primary: BRAND_ACCENT,
  primaryText: '#c4a1ff',
  onPrimary: '#ffffff',
  mutedText: '#d4d4d8',
}

/** The welcome screen's picture under a dark veil, whatever the theme. */
export function WizardFrame({ children }: { children: ReactNode }) {
  return (
    <View style={styles.screen}>
      <StatusBar hidden={false} style="light" />
      <Image source={require('../../../../assets/images/pos.webp')} resizeMode="cover" style={styles.cover} />
      <LinearGradient colors={['rgba(0, 0, 0, 0.78)', 'rgba(0, 0, 0, 0.94)']} style={styles.cover} />
      <AboveKeyboard>
        <SafeAreaView style={styles.fill}>
          <FixedPalette value={PALETTE}>{children}</FixedPalette>
        </SafeAreaView>
      </AboveKeyboard>
    </View>
  )
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: '#000000' },
  cover: { ...StyleSheet.absoluteFill, width: '100%', height: '100%' },
  fill: { flex: 1 },
})
