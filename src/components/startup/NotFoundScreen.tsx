import { Link } from 'expo-router'
import { StyleSheet } from 'react-native'
import Animated, { type CSSAnimationProperties } from 'react-native-reanimated'
import Svg, { Path } from 'react-native-svg'

import { Label } from '@/components/ui/Label'
import { ThemedView } from '@/components/ui/ThemedView'
import { BRAND_ACCENT } from '@/constants/Colors'

export function NotFoundScreen() {
  return (
    <ThemedView style={styles.screen}>
      <LostReceipt />
      <Label accessibilityRole="header" kind="display" style={styles.title}>
        Oops! Page not found
      </Label>
      {/* The start leads on to the tabs or to the sign-in screens. */}
      <Link href="/" replace style={styles.link}>
        <Label kind="heading" tone="primary">
          Go to home screen
        </Label>
      </Link>
    </ThemedView>
  )
}

/** A receipt that sways as it looks for its page. */
function LostReceipt() {
  return (
    <Animated.View style={swaying}>
      <Svg width={300} height={200} viewBox="0 0 300 200">
        <Path
          d="M105 30h90a10 10 0 0 1 10 10v130l-11-9-11 9-11-9-11 9-11-9-11 9-11-9-11 9-11-9-11 9V40a10 10 0 0 1 10-10z"
          fill={BRAND_ACCENT}
        />
        <Path
          d="M133 78a17 17 0 1 1 25 15c-6 3-8 7-8 13M150 124v1"
          fill="none"
          stroke="#ffffff"
          strokeWidth={9}
          strokeLinecap="round"
        />
      </Svg>
    </Animated.View>
  )
}

const swaying: CSSAnimationProperties = {
  animationName: { from: { transform: [{ rotate: '-5deg' }] }, to: { transform: [{ rotate: '5deg' }] } },
  animationDuration: 1600,
  animationDirection: 'alternate',
  animationIterationCount: 'infinite',
  animationTimingFunction: 'ease-in-out',
}

const styles = StyleSheet.create({
  screen: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: 20 },
  title: { marginTop: 12, textAlign: 'center' },
  link: { marginTop: 16, paddingVertical: 14 },
})
