import Ionicons from '@expo/vector-icons/Ionicons'
import { useState } from 'react'
import { ActivityIndicator, StyleSheet, View } from 'react-native'
import Animated from 'react-native-reanimated'

import { Backdrop } from '@/components/ui/Backdrop'
import { ModalLayer } from '@/components/ui/ModalLayer'
import { shake } from '@/components/ui/motion'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { usePalette } from '@/hooks/theme/usePalette'
import { useIsShown } from '@/hooks/useIsShown'
import { useTimeout } from '@/hooks/useTimeout'
import { OWNER_RESERVED_PIN } from '@/services/domain/team-owner'
import { tryPin } from '@/services/domain/team-service/pin-tries'
import { vibrateRefusal } from '@/services/platform/device/haptics'
import { reasonOf } from '@/utils/errors'

import { HardwareDigits } from './HardwareDigits'
import { PinDots } from './PinDots'
import { PinKeypad } from './PinKeypad'
import { usePinDigits } from './usePinDigits'

const SUBMISSION_DELAY_MS = 100
const ERROR_FLASH_MS = 500

interface PasscodePadProps {
  onClose: () => void
  /** The caller then hides the pad. */
  onSuccess: () => void
  title?: string
  subtitle?: string
  maxLength?: number
  /** Without it, the owner's reserved PIN is the only valid code. It throws when the code could not be checked. */
  validateCode?: (code: string) => boolean | Promise<boolean>
  invalidMessage?: string
}

/** Asks for an owner's or a manager's passcode before a protected step goes on. */
export function PasscodeOverrideModal({ visible, ...pad }: PasscodePadProps & { visible: boolean }) {
  return visible ? <PasscodePad {...pad} /> : null
}

const isReservedPin = (code: string) => code === OWNER_RESERVED_PIN

function PasscodePad({
  onClose,
  onSuccess,
  title = 'Override required',
  subtitle = 'Enter passcode',
  maxLength = 4,
  validateCode = isReservedPin,
  invalidMessage = 'Invalid passcode',
}: PasscodePadProps) {
  const palette = usePalette()
  const code = usePinDigits(maxLength)
  const [error, setError] = useState<string | null>(null)
  const [isFlashing, setFlashing] = useState(false)
  /** A code can be corrected, and sent again, while the one before is being checked. */
  const [checks, setChecks] = useState(0)
  const isShown = useIsShown()

  const submit = async () => {
    let refusal = invalidMessage
    setChecks((running) => running + 1)
    const isValid = await tryPin(async () => validateCode(code.typed)).catch((failure: unknown) => {
      refusal = reasonOf(failure)
      return false
    })
    // Whoever has closed the pad meanwhile no longer wants the step that it protects.
    if (!isShown()) return
    setChecks((running) => running - 1)
    code.clear()
    if (isValid) {
      setError(null)
      onSuccess()
    } else {
      setError(refusal)
      setFlashing(true)
      vibrateRefusal()
    }
  }
  useTimeout(submit, code.isComplete ? SUBMISSION_DELAY_MS : null)
  useTimeout(() => setFlashing(false), isFlashing ? ERROR_FLASH_MS : null)

  return (
    <ModalLayer visible onRequestClose={onClose} label={title}>
      <Backdrop color={palette.modalBackdrop} style={styles.room}>
        <View
          accessibilityViewIsModal
          style={[
            styles.card,
            {
              backgroundColor: palette.modalSurface,
              borderColor: isFlashing ? palette.error : palette.borderColor,
            },
          ]}
        >
          {/* Stands first, so that it gets the focus. Otherwise Enter after the last digit would press "Close". */}
          <HardwareDigits digits={code.typed} onDigit={code.type} onDelete={code.erase} />
          <View style={[styles.header, { borderColor: palette.borderColor }]}>
            <PressableOpacity accessibilityLabel="Close" onPress={onClose} style={styles.slot}>
              <Ionicons name="close" size={24} color={palette.text} />
            </PressableOpacity>
            <ThemedText accessibilityRole="header" numberOfLines={1} style={styles.title}>
              {title}
            </ThemedText>
            <View style={styles.slot}>{checks > 0 && <ActivityIndicator color={palette.text} />}</View>
          </View>
          <View style={styles.body}>
            <ThemedText style={styles.subtitle}>{subtitle}</ThemedText>
            <ThemedText role="alert" aria-live="assertive" style={[styles.error, { color: palette.danger }]}>
              {error}
            </ThemedText>
            <Animated.View style={isFlashing && shake(ERROR_FLASH_MS)}>
              <PinDots
                entered={code.entered}
                length={maxLength}
                color={isFlashing ? palette.error : palette.text}
              />
            </Animated.View>
            <View style={styles.keypad}>
              <PinKeypad onDigit={code.tap} onDelete={code.erase} />
            </View>
          </View>
        </View>
      </Backdrop>
    </ModalLayer>
  )
}

const styles = StyleSheet.create({
  room: { alignItems: 'center', justifyContent: 'center', padding: 16 },
  card: {
    width: '100%',
    maxWidth: 400,
    maxHeight: '100%',
    borderWidth: 1,
    borderRadius: 20,
    borderCurve: 'continuous',
    overflow: 'hidden',
    boxShadow: '0 18px 48px rgba(0, 0, 0, 0.28)',
  },
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    height: 56,
    paddingHorizontal: 8,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  slot: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
  title: { flex: 1, fontSize: 17, fontFamily: Fonts.bold, textAlign: 'center' },
  body: { flexShrink: 1, padding: 20, gap: 16 },
  subtitle: { fontSize: 22, lineHeight: 28, fontFamily: Fonts.bold, textAlign: 'center' },
  // Keeps its room, so that nothing moves when a text comes.
  error: { minHeight: 20, fontSize: 15, lineHeight: 20, textAlign: 'center' },
  keypad: { height: 320, flexShrink: 1 },
})
