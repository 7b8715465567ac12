/*
 * Lays out the start page with a picture, a heading and two buttons that push sign-in and sign-up.
 * The window's shape decides the layout: side by side when it is wider than high, otherwise the
 * text over the picture. The logo, the heading and the buttons fade in one after another through
 * `enter`.
 */
import { router } from 'expo-router'
import { StatusBar } from 'expo-status-bar'
import { Image, StyleSheet, Text, useWindowDimensions, View } from 'react-native'
import Animated, { type CSSAnimationProperties } from 'react-native-reanimated'

import { BrandLogo } from '@/components/ui/BrandLogo'
import { ANIMATION_DURATION, FONT } from '@/constants/layout'
import { useAuthLayout } from '@/hooks/layout/useAuthLayout'

import { AuthAction } from './AuthAction'

const SIDE = { phone: 24, tablet: 48 }
/** The text's share of the width in landscape. The picture has the rest. */
const TEXT_SHARE = 0.52
/** The width of the heading's longer line, in font sizes. */
const HEADING_EMS = 8.8

/** What a signed-out register shows first. It looks the same in both themes. */
export function WelcomeScreen() {
  // The hook follows rotation and resizing, so the sizes below are worked out again when the
  // window changes.
  const { width, height } = useWindowDimensions()
  const { insets, isTablet, ...layout } = useAuthLayout()
  const side = isTablet ? SIDE.tablet : SIDE.phone
  const isWide = width > height
  // In a window 1000 wide and 700 high the text gets 520 and the picture 480. In portrait, or in a
  // square window, the text has the full width.
  const textWidth = isWide ? width * TEXT_SHARE : width
  // Shrinks the heading until its longer line fits between the paddings, and never exceeds the
  // layout's size. On a phone 390 wide in portrait the limit is (390 - 48) / 8.8, about 38.9.
  const fontSize = Math.min(layout.onboardingHeadingSize, (textWidth - 2 * side) / HEADING_EMS)
  const button = [styles.button, isTablet ? styles.tabletButton : null]

  // The picture comes first, so that the texts are drawn over it. The animated blocks start at 0,
  // 250 and 500 ms, and the `backwards` fill keeps the later ones invisible while they wait.
  return (
    <View style={styles.screen}>
      <StatusBar hidden />
      <Image
        source={require('../../../assets/images/pos.webp')}
        resizeMode="cover"
        style={[
          styles.picture,
          isWide ? { width: width - textWidth, height } : { width, height: height * 0.8 },
        ]}
      />
      <View
        style={[
          styles.texts,
          {
            width: textWidth,
            padding: side,
            paddingTop: insets.top + 24,
            paddingBottom: insets.bottom + side,
          },
        ]}
      >
        <Animated.View style={enter(0)}>
          <BrandLogo />
        </Animated.View>
        <Animated.View style={[styles.heading, enter(1, 20)]}>
          <Text accessibilityRole="header" style={[styles.headingText, { fontSize }]}>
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

          <AuthAction
            text="Create account"
            onPress={() => router.push('/(no-auth)/sign-up-with-email')}
            style={[button, styles.outlined, isTablet && styles.wider]}
          />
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

/**
 * `heading` takes the free height and sets its content at the bottom, just above the buttons. On
 * tablets `wider` overrides the flex of 1, so in a row the outlined button gets 1.2 parts to the
 * other's 1.
 */
const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: '#140b10' },
  picture: { position: 'absolute', top: 0, right: 0, opacity: 0.6 },
  texts: { flex: 1 },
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
