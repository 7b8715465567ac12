/*
 * Asks the user to confirm or cancel in a centred card that fades and grows in. Opening starts
 * from the owner's `visible`, which runs the shared `progress` from 0 to 1. Leaving goes the other
 * way round: `hide` first runs `progress` back to 0, and only then tells the owner through
 * `setVisible(false)`, so the layer stays mounted for the whole fade.
 */
import { useEffect, type ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import Animated, { Easing, useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated'
import { scheduleOnRN } from 'react-native-worklets'
import { Backdrop } from '@/components/ui/Backdrop'
import { Button } from '@/components/ui/Button'
import { ModalLayer } from '@/components/ui/ModalLayer'
import { ThemedText } from '@/components/ui/ThemedText'
import {
  ANIMATION_DURATION,
  BORDER_RADIUS,
  BUTTON_HEIGHT,
  FONT_SIZE,
  MARGIN,
  PADDING,
} from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'
import { inkOn } from '@/utils/contrast'

interface DialogProps {
  visible: boolean
  /** Called with false when the dialog has finished hiding itself. */
  setVisible: (visible: boolean) => void
  title: string
  description: string
  /**
   * An empty text counts as none and gives "Okay".
   */
  rightButton?: string
  onConfirm?: () => void
  /**
   * Disables both buttons. The backdrop and the back action still hide the dialog.
   */
  isLoading?: boolean
  bgColor?: string
  animationDuration?: number
  /** What opens the dialog; it is drawn in its place. */
  children?: ReactNode
}

export function Dialog({
  visible,
  setVisible,
  title,
  description,
  rightButton,
  onConfirm,
  isLoading = false,
  bgColor,
  animationDuration = ANIMATION_DURATION.D3,
  children,
}: DialogProps) {
  const palette = usePalette()
  const progress = useSharedValue(0)

  // An owner that sets `visible` to false itself gets no fade: `progress` drops straight to 0.
  // After a normal `hide` it is already 0, ready for the next opening.
  useEffect(() => {
    const easing = Easing.out(Easing.exp)
    progress.set(visible ? withTiming(1, { duration: animationDuration, easing }) : 0)
  }, [animationDuration, progress, visible])

  // Does not touch `visible` itself. A second call during the fade replaces the running animation,
  // whose callback then gets `finished` as false, so the owner is told once, by the last one.
  const hide = () => {
    const easing = Easing.in(Easing.exp)
    progress.set(
      withTiming(0, { duration: animationDuration, easing }, (finished) => {
        // The callback runs on the UI thread, while `setVisible` belongs to the React Native
        // thread.
        if (finished) scheduleOnRN(setVisible, false)
      }),
    )
  }

  // Halfway, at 0.5, the card is half opaque and at scale 0.7 + 0.15 = 0.85.
  const grown = useAnimatedStyle(() => ({
    opacity: progress.get(),
    transform: [{ scale: 0.7 + 0.3 * progress.get() }],
  }))

  return (
    <>
      {children}
      <ModalLayer visible={visible} onRequestClose={hide} label={title} animationType="none">
        <Backdrop color={palette.dialogBackdrop} onPress={hide} style={styles.room}>
          <Animated.View
            accessibilityViewIsModal
            style={[styles.card, { backgroundColor: bgColor ?? palette.background }, grown]}
          >
            <ThemedText accessibilityRole="header" type="title" style={styles.title}>
              {title}
            </ThemedText>
            <ThemedText style={styles.description}>{description}</ThemedText>
            <View style={styles.buttons}>
              <Button
                bgColor={palette.backgroundOpacity}
                disabled={isLoading}
                height={BUTTON_HEIGHT.sm}
                onPress={hide}
                style={styles.button}
              >
                <ThemedText>Cancel</ThemedText>
              </Button>
              <Button
                bgColor={palette.error}
                disabled={isLoading}
                loading={isLoading}
                height={BUTTON_HEIGHT.sm}
                onPress={() => {
                  // Called before the fade begins, so the owner hears of the answer first and of
                  // the closing later.
                  onConfirm?.()
                  hide()
                }}
                style={styles.button}
              >
                <ThemedText style={{ color: inkOn(palette.error) }}>{rightButton || 'Okay'}</ThemedText>
              </Button>
            </View>
          </Animated.View>
        </Backdrop>
      </ModalLayer>
    </>
  )
}

/**
 * `room` styles the backdrop, which holds the card. With 24 at each side, a 360 wide screen gives
 * a card of 312; from 448 on it stays at 400.
 */
const styles = StyleSheet.create({
  room: { alignItems: 'center', justifyContent: 'center', paddingHorizontal: 24 },
  card: {
    width: '100%',
    maxWidth: 400,
    padding: PADDING.md,
    borderRadius: BORDER_RADIUS.md,
    boxShadow: '0 2px 3.84px rgba(0, 0, 0, 0.25)',
  },
  title: { marginBottom: MARGIN.xl, fontSize: FONT_SIZE.xl, textAlign: 'center' },
  description: { marginBottom: MARGIN.xl, textAlign: 'center' },
  buttons: { flexDirection: 'row', justifyContent: 'space-between', marginTop: MARGIN.md },
  button: { flex: 1, marginHorizontal: MARGIN.sm },
})
