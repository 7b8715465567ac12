import { useState } from 'react'
import { StyleSheet, View } from 'react-native'

import { FullScreenLoader } from '@/components/ui/FullScreenLoader'
import { ThemedText } from '@/components/ui/ThemedText'
import { BRAND_ACCENT } from '@/constants/Colors'
import { Fonts } from '@/constants/Fonts'
import { useActivityDetection } from '@/hooks/shell/useActivityDetection'
import { usePalette } from '@/hooks/theme/usePalette'
import { useTimeout } from '@/hooks/useTimeout'
import { clockInWithPin } from '@/services/domain/team-service/clock-in'
import type { TeamMember } from '@/types/team'

import { HardwareDigits } from './HardwareDigits'
import { PIN_LENGTH } from './pin'
import { PinDots } from './PinDots'
import { PinKeypad } from './PinKeypad'
import { usePinDigits } from './usePinDigits'

/** Long enough to see the fourth dot. */
const SUBMISSION_DELAY_MS = 200

interface PinEntryProps {
  onSignedIn: (member: TeamMember) => void
  /** Stands in the place of an error until there is one. */
  notice?: string
}

/** Asks for a PIN until it is a member's. */
export function PinEntry({ onSignedIn, notice }: PinEntryProps) {
  const palette = usePalette()
  const { notifyActivity } = useActivityDetection()
  const pin = usePinDigits(PIN_LENGTH)
  const [error, setError] = useState<string | null>(null)
  const [isBusy, setBusy] = useState(false)

  const tap = (digit: string) => {
    notifyActivity()
    pin.tap(digit)
  }
  const type = (digit: string) => {
    notifyActivity()
    pin.type(digit)
  }
  const erase = () => {
    notifyActivity()
    pin.erase()
    setError(null)
  }
  const submit = async () => {
    setBusy(true)
    setError(null)
    const result = await clockInWithPin(pin.typed)
    pin.clear()
    if ('member' in result) onSignedIn(result.member)
    else setError(result.error)
    setBusy(false)
  }
  useTimeout(submit, pin.isComplete ? SUBMISSION_DELAY_MS : null)

  return (
    <View style={styles.body}>
      <ThemedText accessibilityRole="header" style={styles.heading}>
        Enter passcode
      </ThemedText>
      <PinDots entered={pin.entered} length={PIN_LENGTH} color={palette.text} />
      <ThemedText
        role="alert"
        aria-live="assertive"
        style={[styles.error, { color: error ? palette.danger : palette.text }]}
      >
        {error ?? notice}
      </ThemedText>
      <View style={styles.keypad}>
        {isBusy ? (
          <FullScreenLoader backgroundColor={BRAND_ACCENT} />
        ) : (
          <>
            <PinKeypad onDigit={tap} onDelete={erase} />
            <HardwareDigits digits={pin.typed} onDigit={type} onDelete={erase} />
          </>
        )}
      </View>
    </View>
  )
}

const styles = StyleSheet.create({
  body: {
    flex: 1,
    alignSelf: 'center',
    justifyContent: 'center',
    width: '100%',
    maxWidth: 400,
    paddingHorizontal: 24,
    paddingBottom: 24,
  },
  heading: {
    marginBottom: 28,
    fontSize: 24,
    lineHeight: 32,
    fontFamily: Fonts.bold,
    textAlign: 'center',
  },
  // Both keep their room, so that nothing moves when a text comes or the keys go.
  error: { minHeight: 64, paddingVertical: 12, fontSize: 15, lineHeight: 20, textAlign: 'center' },
  keypad: { height: 340, flexShrink: 1 },
})
