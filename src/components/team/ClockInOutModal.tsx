import Ionicons from '@expo/vector-icons/Ionicons'
import { useEffect, useState } from 'react'
import { Modal, StyleSheet, View } from 'react-native'
import { SafeAreaView } from 'react-native-safe-area-context'

import { Button } from '@/components/ui/Button'
import { Concealed } from '@/components/ui/layers'
import { RISE } from '@/components/ui/motion'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { usePalette } from '@/hooks/theme/usePalette'
import { checkTeamAvailability } from '@/services/domain/team-service/clock-in'
import { pinPad } from '@/services/platform/device/alert-queue'
import { useAuthStore } from '@/store/useAuthStore'
import { useCurrentLocation } from '@/store/useLocationStore'
import { useTerminalLocked } from '@/store/usePosRuntimePolicyStore'
import { useClockGateHasTeamMembers } from '@/store/useTeamStore'
import type { TeamMember } from '@/types/team'

import { OwnerPasscodeSheet } from './OwnerPasscodeSheet'
import { PinEntry } from './PinEntry'

interface ClockInOutModalProps {
  visible: boolean
  /** After a sign-in, and from the close control. */
  onClose: () => void
  /** Just before `onClose`. */
  onTeamMemberChanged?: (member: TeamMember) => void
  /** Shows the pad at once instead of sliding it in. */
  forcePasscodeView?: boolean
  onShow?: () => void
}

/** Stands in front of the register. Where staff work, and while it is locked, a PIN is the only way past it. */
export function ClockInOutModal({
  visible,
  onClose,
  onTeamMemberChanged,
  forcePasscodeView = false,
  onShow,
}: ClockInOutModalProps) {
  const palette = usePalette()
  const locationId = useCurrentLocation()?.id
  const isTerminalLocked = useTerminalLocked()
  const isGated = useClockGateHasTeamMembers()
  const [hasTeamMembers, setHasTeamMembers] = useState(false)
  const account = useAuthStore(({ user }) => user)
  const [isForgotten, setForgotten] = useState(false)
  /** A new number mounts the pad again after the sheet for a new passcode, so that it gets the keyboard back. */
  const [round, setRound] = useState({ number: 0, notice: '' })
  const endSheet = (notice = '') => {
    setForgotten(false)
    setRound(({ number }) => ({ number: number + 1, notice }))
  }

  useEffect(() => {
    if (!visible) return
    if (forcePasscodeView) {
      console.log('[ClockInOutModal] Passcode view requested without clearing team session')
    }
    let isCurrent = true
    void checkTeamAvailability().then((isAvailable) => {
      if (isCurrent) setHasTeamMembers(isAvailable)
    })
    return () => {
      isCurrent = false
    }
  }, [visible, locationId, forcePasscodeView])

  useEffect(() => {
    if (!visible) return
    pinPad.setState('rising')
    return () => pinPad.setState('away')
  }, [visible])

  // Not mounted while hidden: a browser stacks modals in the order of mounting, and this one must be on top.
  if (!visible) return null

  return (
    // A locked register conceals its open sheets. The pad is drawn within it, but must be seen.
    <Concealed value={false}>
      <Modal
        statusBarTranslucent
        navigationBarTranslucent
        animationType={forcePasscodeView ? 'none' : RISE}
        aria-label="Log in"
        onShow={() => {
          pinPad.setState('shown')
          onShow?.()
        }}
        onRequestClose={() => console.log('[ClockInOutModal] Back gesture blocked - PIN required to proceed')}
      >
        <SafeAreaView style={[styles.screen, { backgroundColor: palette.background }]}>
          <View style={styles.header}>
            <View style={styles.slot}>
              {hasTeamMembers || isGated || isTerminalLocked ? null : (
                <PressableOpacity accessibilityLabel="Close" onPress={onClose} style={styles.close}>
                  <Ionicons name="close" size={26} color={palette.text} />
                </PressableOpacity>
              )}
            </View>
            <ThemedText accessibilityRole="header" style={styles.title}>
              Log in
            </ThemedText>
            <View style={[styles.slot, styles.right]}>
              {account?.email ? (
                <Button compact variant="text" label="Forgot PIN?" onPress={() => setForgotten(true)} />
              ) : null}
            </View>
          </View>
          <PinEntry
            key={`${locationId}:${forcePasscodeView}:${round.number}`}
            notice={round.notice}
            onSignedIn={(member) => {
              onTeamMemberChanged?.(member)
              onClose()
            }}
          />
        </SafeAreaView>
        {isForgotten && account && (
          <OwnerPasscodeSheet
            account={account}
            onClose={() => endSheet()}
            onChanged={() => endSheet('Your new passcode is set. Enter it to go on.')}
          />
        )}
      </Modal>
    </Concealed>
  )
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  header: { flexDirection: 'row', alignItems: 'center', height: 56, paddingHorizontal: 12 },
  // Equally wide, so that the title stays in the middle.
  slot: { flex: 1, height: 44 },
  right: { alignItems: 'flex-end' },
  close: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
  title: { fontSize: 17, fontFamily: Fonts.bold },
})
