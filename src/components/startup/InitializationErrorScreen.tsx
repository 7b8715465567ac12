/*
 * Shows why start-up stopped and offers a way on. Whether the error text contains `OPEN_ELSEWHERE`
 * picks between two sets of words and two behaviours: an ordinary failure waits for the button,
 * while a register open in another tab is also retried by itself once it is free. Both ways end in
 * the host's `onRetry`; this screen keeps no state of its own.
 */
import Ionicons from '@expo/vector-icons/Ionicons'
import { StatusBar } from 'expo-status-bar'
import { useEffect } from 'react'
import { ScrollView, StyleSheet, Text, View } from 'react-native'
import Animated from 'react-native-reanimated'

import { Button } from '@/components/ui/Button'
import { BRAND_ACCENT, Colors } from '@/constants/Colors'
import { Fonts } from '@/constants/Fonts'
import { askOtherTabToLeave, whenRegisterIsFree } from '@/services/platform/device/other-tab'
import { OPEN_ELSEWHERE } from '@/services/platform/device/open-elsewhere'

interface InitializationErrorScreenProps {
  error: string | null
  onRetry: () => void
  retryCount: number
}

/**
 * The message here is only a fallback: an error text that is not empty takes its place.
 */
const FAILED = {
  title: 'Could not start the register',
  message: 'An unexpected error occurred while loading application data.',
  button: 'Try Again',
  hint: 'Check your connection, then retry. If this keeps happening, restart the app or switch networks.',
}

/**
 * This message is shown instead of the raw error, which serves only to recognise the case.
 */
const OPEN_IN_OTHER_TAB = {
  title: 'The register is open in another tab',
  message:
    'Only one tab of this browser can sell at a time. Go back to the other one, or use the register here.',
  button: 'Use it here',
  hint: 'The other tab then leaves the register, and its sale goes on here.',
}

/** White in either theme, like the splash before it. */
export function InitializationErrorScreen({ error, onRetry, retryCount }: InitializationErrorScreenProps) {
  // Looks for the marker anywhere in the text, so words around it do no harm. A null error gives
  // undefined and so counts as an ordinary failure.
  const isElsewhere = error?.includes(OPEN_ELSEWHERE)
  const { title, message, button, hint } = isElsewhere ? OPEN_IN_OTHER_TAB : FAILED

  // What `whenRegisterIsFree` returns becomes the effect's cleanup, run on unmount or when a
  // dependency changes. `onRetry` should keep its identity between renders, or each render would
  // end the wait and begin another.
  useEffect(() => (isElsewhere ? whenRegisterIsFree(onRetry) : undefined), [isElsewhere, onRetry])

  // The other tab is asked before the retry starts, since the retry needs the register that tab
  // holds.
  function retry() {
    if (isElsewhere) askOtherTabToLeave()
    onRetry()
  }

  // The chip counts attempts from one: `retryCount` 0 reads `Startup`, and 2 reads `Attempt 3`.
  return (
    <ScrollView
      keyboardShouldPersistTaps="handled"
      style={styles.ground}
      contentContainerStyle={styles.screen}
    >
      <StatusBar style="dark" />
      <Animated.View style={[styles.card, rising]}>
        <View style={styles.icon}>
          <Ionicons name="alert-circle-outline" size={32} color={Colors.light.error} />
        </View>
        <Text style={styles.caption}>POS STARTUP</Text>
        <Text accessibilityRole="header" style={styles.title}>
          {title}
        </Text>
        <Text accessibilityRole="alert" style={styles.message}>
          {(!isElsewhere && error) || message}
        </Text>
        <Text style={styles.chip}>{retryCount === 0 ? 'Startup' : `Attempt ${retryCount + 1}`}</Text>
        <Button
          accessibilityLabel={isElsewhere ? button : 'Try again'}
          onPress={retry}
          bgColor={BRAND_ACCENT}
          height={52}
          icon={<Ionicons name="refresh" size={20} color="#ffffff" />}
          style={styles.button}
        >
          <Text style={styles.buttonText}>{button}</Text>
        </Button>
        <Text style={styles.hint}>{hint}</Text>
      </Animated.View>
    </ScrollView>
  )
}

/**
 * Only the starting frame is given, so the card animates to its own style: from transparent and 12
 * lower to opaque and in place, within 320 ms.
 */
const rising = {
  animationName: { from: { opacity: 0, transform: [{ translateY: 12 }] } },
  animationDuration: 320,
}

/**
 * `flexGrow` on the content centres a short card in the full height, yet lets a tall one, as with
 * large text, grow past it and scroll.
 */
const styles = StyleSheet.create({
  ground: { backgroundColor: '#ffffff' },
  screen: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', padding: 24 },
  card: {
    width: '100%',
    maxWidth: 420,
    alignItems: 'center',
    padding: 24,
    borderWidth: 1,
    borderRadius: 24,
    borderColor: '#e8e8ec',
    backgroundColor: '#ffffff',
  },
  icon: {
    width: 64,
    height: 64,
    marginBottom: 20,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 16,
    backgroundColor: '#fff1f1',
  },
  caption: { fontFamily: Fonts.bold, fontSize: 12, letterSpacing: 1.5, color: '#6b6b76' },
  title: { marginTop: 8, fontFamily: Fonts.bold, fontSize: 22, textAlign: 'center', color: '#121212' },
  message: {
    marginTop: 12,
    fontFamily: Fonts.regular,
    fontSize: 16,
    lineHeight: 23,
    textAlign: 'center',
    color: '#3c3c46',
  },
  chip: {
    marginTop: 16,
    paddingHorizontal: 12,
    paddingVertical: 5,
    overflow: 'hidden',
    borderRadius: 14,
    fontFamily: Fonts.bold,
    fontSize: 13,
    color: '#3c3c46',
    backgroundColor: '#f2f2f5',
  },
  button: { alignSelf: 'stretch', marginTop: 24 },
  buttonText: { fontFamily: Fonts.bold, fontSize: 17, color: '#ffffff' },
  hint: {
    marginTop: 16,
    fontFamily: Fonts.regular,
    fontSize: 13,
    lineHeight: 19,
    textAlign: 'center',
    color: '#6b6b76',
  },
})
