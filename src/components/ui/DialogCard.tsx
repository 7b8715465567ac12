import { BlurView } from 'expo-blur'
import type { ComponentProps, ReactNode } from 'react'
import { ScrollView, StyleSheet, View } from 'react-native'
import { Backdrop } from '@/components/ui/Backdrop'
import { Icon } from '@/components/ui/Icon'
import { ModalLayer } from '@/components/ui/ModalLayer'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { ThemedText } from '@/components/ui/ThemedText'
import { BRAND_ACCENT } from '@/constants/Colors'
import { Fonts } from '@/constants/Fonts'
import { RADIUS } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'
import { inkOn } from '@/utils/contrast'

export interface DialogCardProps {
  visible: boolean
  title: string
  description?: string
  /** Above the title. */
  icon?: Omit<ComponentProps<typeof Icon>, 'size'>
  /** A tap beside the buttons does what Back does. */
  closesAtTap?: boolean
  /** The system back action. */
  onBack: () => void
  /** What stands under the description: the buttons. */
  children: ReactNode
}

/** A question in the middle of a blurred, dimmed screen. Only its buttons agree to it. */
export function DialogCard({
  visible,
  title,
  description,
  icon,
  closesAtTap,
  onBack,
  children,
}: DialogCardProps) {
  const palette = usePalette()
  return (
    <ModalLayer visible={visible} onRequestClose={onBack} label={title} toastPlace={styles.toasts}>
      <BlurView intensity={30} tint="dark" style={StyleSheet.absoluteFill} />
      <Backdrop color="rgba(0, 0, 0, 0.65)" onPress={closesAtTap ? onBack : undefined} style={styles.room}>
        <View
          accessibilityViewIsModal
          style={[styles.card, { backgroundColor: palette.background, borderColor: palette.borderColor }]}
        >
          {icon && (
            <View style={styles.icon}>
              <Icon {...icon} size={32} />
            </View>
          )}
          <ThemedText accessibilityRole="header" style={styles.title}>
            {title}
          </ThemedText>
          {description ? (
            <ScrollView keyboardShouldPersistTaps="handled" style={styles.scroll}>
              <ThemedText style={[styles.description, { color: palette.mutedText }]}>
                {description}
              </ThemedText>
            </ScrollView>
          ) : null}
          {children}
        </View>
      </Backdrop>
    </ModalLayer>
  )
}

interface DialogButtonProps {
  text: string
  look: 'primary' | 'destructive' | 'default'
  /** The colour of its hairline, by default only around the "default" look. */
  borderColor?: string
  onPress: () => void
}

export function DialogButton({ text, look, borderColor, onPress }: DialogButtonProps) {
  const palette = usePalette()
  const isPlain = look === 'default'
  const fill = { primary: BRAND_ACCENT, destructive: palette.error, default: palette.backgroundSecondary }
  const border = borderColor ?? (isPlain ? palette.borderColor : undefined)

  return (
    <PressableOpacity
      variant="active"
      onPress={onPress}
      style={[
        styles.button,
        { backgroundColor: fill[look] },
        border ? { borderWidth: 1, borderColor: border } : null,
      ]}
    >
      <ThemedText numberOfLines={1} style={[styles.buttonText, !isPlain && { color: inkOn(fill[look]) }]}>
        {text}
      </ThemedText>
    </PressableOpacity>
  )
}

const styles = StyleSheet.create({
  // Below the card, which may correct what a toast says.
  toasts: { top: '90%' },
  room: { alignItems: 'center', justifyContent: 'center', padding: 20 },
  card: {
    width: '100%',
    maxWidth: 400,
    maxHeight: '100%',
    borderWidth: 1,
    borderRadius: 20,
    paddingVertical: 24,
    paddingHorizontal: 20,
    boxShadow: '0 6px 16px rgba(0, 0, 0, 0.15)',
  },
  icon: { alignItems: 'center', marginBottom: 10 },
  title: { marginBottom: 10, fontSize: 18, lineHeight: 24, fontFamily: Fonts.bold, textAlign: 'center' },
  scroll: { flexGrow: 0, marginBottom: 20 },
  description: { fontSize: 14, lineHeight: 20, textAlign: 'center' },
  button: {
    flex: 1,
    minHeight: 44,
    paddingHorizontal: 8,
    borderRadius: RADIUS.lg,
    alignItems: 'center',
    justifyContent: 'center',
  },
  buttonText: { fontSize: 14, lineHeight: 18, fontFamily: Fonts.bold, textAlign: 'center' },
})
