import { router } from 'expo-router'
import { StatusBar } from 'expo-status-bar'
import { Image, StyleSheet, Text, useWindowDimensions, View } from 'react-native'
import Animated, { type CSSAnimationProperties } from 'react-native-reanimated'

import { BrandLogo } from '@/components/ui/BrandLogo'
import { ANIMATION_DURATION, FONT } from '@/constants/layout'
import { useAuthLayout } from '@/hooks/layout/useAuthLayout'

import { AuthAction } from './AuthAction'
import { onward } from './onward'

/** What a signed-out register shows first. It looks the same in both themes. */
export function WelcomeScreen() {
  const { width } = useWindowDimensions()
  const { insets, isTablet, ...layout } = useAuthLayout()
  const { createAccount } = onward
  const side = isTablet ? 48 : 24
  const button = [styles.button, isTablet ? styles.tabletButton : null]

  return (
    <View style={styles.screen}>
      <StatusBar hidden />
      <Image source={require('../../../assets/images/pos.webp')} resizeMode="cover" style={styles.picture} />
      <View
        style={[
          styles.veil,
          { padding: side, paddingTop: insets.top + 24, paddingBottom: insets.bottom + side },
        ]}
      >
        <Animated.View style={enter(0)}>
          <BrandLogo />
        </Animated.View>
        <Animated.View style={[styles.heading, enter(1, 20)]}>
          <Text
            accessibilityRole="header"
            style={[styles.headingText, { fontSize: layout.onboardingHeadingSize }]}
          >
            {'One point of sale,\nwherever you grow'}
          </Text>
          <View
            style={[
              styles.rule,
              { width: width * (isTablet ? 0.2 : 0.35), marginVertical: isTablet ? 48 : 32 },
            ]}
          />
        </Animated.View>
        <Animated.View
          style={[styles.buttons, { flexDirection: layout.onboardingButtonDirection }, enter(2, 20)]}
        >
          <AuthAction text="Sign in" onPress={() => router.push('/(no-auth)/sign-in')} style={button} />
          {createAccount && (
            <AuthAction
              text="Create account"
              onPress={() => router.push(createAccount)}
              style={[button, styles.outlined, isTablet && styles.wider]}
            />
          )}
        </Animated.View>
      </View>
    </View>
  )
}

/** One after the other, each rising to its place. */
const enter = (step: number, rise = 0): CSSAnimationProperties => ({
  animationName: { from: { opacity: 0, transform: [{ translateY: rise }] } },
  animationDuration: ANIMATION_DURATION.D6,
  animationDelay: 250 * step,
  animationFillMode: 'backwards',
})

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: '#000000' },
  picture: { ...StyleSheet.absoluteFill, width: '100%', height: '100%' },
  veil: { flex: 1, backgroundColor: 'rgba(0, 0, 0, 0.45)' },
  heading: { flex: 1, justifyContent: 'flex-end' },
  headingText: {
    fontFamily: FONT.semibold,
    color: '#ffffff',
    textShadowColor: 'rgba(0, 0, 0, 0.6)',
    textShadowOffset: { width: 0, height: 1 },
    textShadowRadius: 3,
  },
  rule: { height: 2, backgroundColor: '#ffffff' },
  buttons: { gap: 12 },
  button: { height: 'auto', paddingVertical: 10, minHeight: 48 },
  tabletButton: { flex: 1, paddingVertical: 14 },
  wider: { flex: 1.2 },
  outlined: { backgroundColor: 'transparent', borderWidth: 1.5, borderColor: '#ffffff' },
})
