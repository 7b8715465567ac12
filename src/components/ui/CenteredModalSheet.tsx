import type { ReactNode } from 'react'
import { Animated, StatusBar, StyleSheet, useWindowDimensions, View } from 'react-native'
import { SafeAreaView } from 'react-native-safe-area-context'
import { Backdrop } from '@/components/ui/Backdrop'
import { ModalLayer } from '@/components/ui/ModalLayer'
import { RISE } from '@/components/ui/motion'
import { SheetHeader, type SheetHeaderProps } from '@/components/ui/SheetHeader'
import { useKeyboardAwareHeight } from '@/hooks/layout/useKeyboardAwareHeight'
import { usePalette } from '@/hooks/theme/usePalette'
import { usePaymentModalLayout } from '@/hooks/layout/usePaymentModalLayout'

const CARD_WIDTH = { compact: 560, medium: 700, wide: 840 }
const MIN_HEIGHT_ABOVE_KEYBOARD = 240

interface CenteredModalSheetProps extends SheetHeaderProps {
  visible: boolean
  children?: ReactNode
  footer?: ReactNode
  size?: keyof typeof CARD_WIDTH
  /** The most that the card takes on a tablet. */
  tabletHeight?: number
  /** On a tablet the card is only as high as its content, which must then be able to shrink. */
  fitsContent?: boolean
  cornerRadius?: number
  /** A tap beside the card does what Back does: for a sheet with nothing to lose. */
  closesAtTap?: boolean
  /** The system's Back, where it does not do what the header's button does. */
  onRequestClose?: () => void
}

/** A card at the top of a dimmed screen on tablets, a sheet over the whole screen on phones. */
export function CenteredModalSheet({
  visible,
  children,
  footer,
  size = 'medium',
  tabletHeight = 760,
  fitsContent = false,
  cornerRadius = 16,
  closesAtTap = false,
  onRequestClose,
  ...header
}: CenteredModalSheetProps) {
  const palette = usePalette()
  const { isTablet, insets } = usePaymentModalLayout()
  const { width, height } = useWindowDimensions()

  // Within the tabs the insets begin below the status bar; a modal's window does not.
  const top = Math.max(insets.top, StatusBar.currentHeight ?? 0, 8) + 8
  const bottom = Math.max(insets.bottom, 16)
  const animatedHeight = useKeyboardAwareHeight({
    visible: visible && isTablet,
    baseHeight: Math.min(height - top - bottom, tabletHeight),
    minHeight: MIN_HEIGHT_ABOVE_KEYBOARD,
    top,
  })

  const onBack = onRequestClose || (header.showBackButton && header.onBackPress) || header.onClose
  const surface = isTablet ? palette.modalSurface : palette.background
  const content = (
    <>
      <SheetHeader isTablet={isTablet} {...header} />
      <View style={isTablet && fitsContent ? styles.shrinking : styles.body}>{children}</View>
      {footer ? (
        <View style={[styles.footer, { borderTopColor: palette.borderColor, backgroundColor: surface }]}>
          {footer}
        </View>
      ) : null}
    </>
  )

  if (!isTablet) {
    return (
      <ModalLayer
        visible={visible}
        onRequestClose={onBack}
        label={header.title}
        animationType={RISE}
        transparent={false}
      >
        <SafeAreaView accessibilityViewIsModal style={[styles.body, { backgroundColor: surface }]}>
          {content}
        </SafeAreaView>
      </ModalLayer>
    )
  }

  return (
    <ModalLayer visible={visible} onRequestClose={onBack} label={header.title}>
      {/* Beside the card, not around it: a press on the card's own texts and fields would reach it, too. */}
      <Backdrop color={palette.modalBackdrop} onPress={closesAtTap ? onBack : undefined} />
      <View testID="room" style={[StyleSheet.absoluteFill, styles.room, { paddingTop: top }]}>
        <Animated.View
          accessibilityViewIsModal
          style={[
            styles.card,
            fitsContent ? { maxHeight: animatedHeight } : { height: animatedHeight },
            {
              width: Math.min(width - 48, CARD_WIDTH[size] ?? CARD_WIDTH.medium),
              borderRadius: cornerRadius,
              backgroundColor: surface,
            },
          ]}
        >
          {content}
        </Animated.View>
      </View>
    </ModalLayer>
  )
}

const styles = StyleSheet.create({
  room: { alignItems: 'center', pointerEvents: 'box-none' },
  card: {
    overflow: 'hidden',
    borderCurve: 'continuous',
    boxShadow: '0 18px 48px rgba(0, 0, 0, 0.28)',
  },
  body: { flex: 1 },
  shrinking: { flexShrink: 1 },
  footer: { paddingVertical: 12, paddingHorizontal: 16, borderTopWidth: StyleSheet.hairlineWidth },
})
