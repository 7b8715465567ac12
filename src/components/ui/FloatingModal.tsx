import Ionicons from '@expo/vector-icons/Ionicons'
import { StatusBar } from 'expo-status-bar'
import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { SafeAreaView, useSafeAreaInsets } from 'react-native-safe-area-context'
import { Backdrop } from '@/components/ui/Backdrop'
import { ModalLayer } from '@/components/ui/ModalLayer'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { ThemedText } from '@/components/ui/ThemedText'
import { BRAND_ACCENT, Colors } from '@/constants/Colors'
import { Fonts } from '@/constants/Fonts'
import { RADIUS } from '@/constants/layout'
import { useThemeMode } from '@/store/app-state'

const CIRCLE_COLOR = '#F1F5F9'

interface FloatingModalProps {
  visible: boolean
  onClose: () => void
  onConfirm?: () => void
  title: string
  confirmText?: string
  confirmDisabled?: boolean
  showConfirmButton?: boolean
  children?: ReactNode
}

export function FloatingModal({
  visible,
  onClose,
  onConfirm,
  title,
  confirmText = 'Save',
  confirmDisabled = false,
  showConfirmButton = true,
  children,
}: FloatingModalProps) {
  const mode = useThemeMode()
  const palette = Colors[mode]
  const insets = useSafeAreaInsets()

  return (
    <ModalLayer visible={visible} onRequestClose={onClose} label={title}>
      <StatusBar style={mode === 'dark' ? 'light' : 'dark'} />
      <Backdrop color="rgba(0, 0, 0, 0.6)" onPress={onClose} />
      <View style={styles.room}>
        <View accessibilityViewIsModal style={[styles.card, { backgroundColor: palette.background }]}>
          <SafeAreaView edges={['top']} style={styles.body}>
            <View style={[styles.header, { borderBottomColor: palette.borderColor }]}>
              <PressableOpacity
                accessibilityLabel="Close"
                hitSlop={10}
                onPress={onClose}
                style={styles.circle}
              >
                <Ionicons name="close" size={22} color={Colors.light.text} />
              </PressableOpacity>
              <ThemedText accessibilityRole="header" numberOfLines={1} style={styles.title}>
                {title}
              </ThemedText>
              {showConfirmButton ? (
                <PressableOpacity
                  disabled={confirmDisabled}
                  hitSlop={10}
                  onPress={onConfirm}
                  style={[styles.confirm, confirmDisabled && styles.disabled]}
                >
                  <ThemedText style={styles.confirmText}>{confirmText}</ThemedText>
                </PressableOpacity>
              ) : (
                <View style={styles.circle} />
              )}
            </View>
            <View style={[styles.body, { marginBottom: insets.bottom }]}>{children}</View>
          </SafeAreaView>
        </View>
      </View>
    </ModalLayer>
  )
}

const styles = StyleSheet.create({
  room: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    paddingVertical: 40,
    paddingHorizontal: 16,
    pointerEvents: 'box-none',
  },
  card: {
    width: '100%',
    maxWidth: 640,
    height: '92%',
    maxHeight: 720,
    borderRadius: 20,
    overflow: 'hidden',
    boxShadow: '0 4px 12px rgba(0, 0, 0, 0.15)',
  },
  body: { flex: 1, overflow: 'hidden' },
  header: {
    height: 56,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingHorizontal: 16,
    borderBottomWidth: 1,
  },
  circle: {
    width: 40,
    height: 40,
    borderRadius: 20,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: CIRCLE_COLOR,
  },
  title: { flex: 1, marginHorizontal: 12, fontSize: 17, fontFamily: Fonts.extraBold, textAlign: 'center' },
  confirm: {
    height: 40,
    minWidth: 70,
    paddingHorizontal: 16,
    borderRadius: RADIUS.lg,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: BRAND_ACCENT,
  },
  confirmText: { color: '#FFFFFF', fontSize: 15, fontFamily: Fonts.bold },
  disabled: { opacity: 0.5 },
})
