import { differenceInCalendarDays } from 'date-fns/differenceInCalendarDays'
import { router } from 'expo-router'
import Ionicons from '@expo/vector-icons/Ionicons'
import { Pressable, StyleSheet, View } from 'react-native'

import { ThemedText } from '@/components/ui/ThemedText'
import { useNow } from '@/hooks/useNow'
import { Fonts } from '@/constants/Fonts'
import { usePosLayout } from '@/hooks/layout/usePosLayout'
import { useConnectedPrinters } from '@/hooks/shell/useConnectedPrinters'
import type { SavedPrinter } from '@/services/domain/printing'
import { useNetwork } from '@/services/platform/network-handler'
import { useCurrentSession, useCurrentTeamMember } from '@/store/useTeamStore'

interface Props {
  onDevicePress?: (printer: SavedPrinter) => void
}

/** The time of a clock-in, with its day unless that is today: somebody may have forgotten to clock out. */
function timeOf(text: string | undefined, now: number): string {
  if (!text) return ''
  const moment = new Date(text)
  const time = moment.toLocaleTimeString('en-US', { hour: '2-digit', minute: '2-digit' })
  const days = differenceInCalendarDays(now, moment)
  if (days === 0) return time
  // After a week, the weekday would be read as today's.
  const day = days < 7 ? ({ weekday: 'short' } as const) : ({ month: 'short', day: 'numeric' } as const)
  return `${moment.toLocaleDateString('en-US', day)} ${time}`
}

/** Unlike `push`, a double tap opens it once. */
export const openHardware = () => router.navigate('/(auth)/hardware')

/**
 * Tops the register: who works at it and which printers are connected, or that it is offline. Its colour fills
 * the room of the status bar too.
 */
export function ConnectedDevicesStrip({ onDevicePress }: Props) {
  const { isTablet, insets } = usePosLayout()
  const { isConnected, isInternetReachable, refusal } = useNetwork()
  const member = useCurrentTeamMember()
  const clockInTime = timeOf(useCurrentSession()?.clock_in_time, useNow())
  const printers = useConnectedPrinters()

  if (!isConnected || !isInternetReachable) {
    return (
      <View role="status" style={[styles.strip, styles.row, styles.offline, { paddingTop: insets.top }]}>
        <Ionicons aria-hidden name="cloud-offline-outline" size={16} color="#ffffff" />
        <ThemedText style={[styles.text, refusal && styles.reason]}>
          {refusal ?? 'No internet connection'}
        </ThemedText>
      </View>
    )
  }
  const separator = isTablet ? ' - Clocked in at ' : ' • '
  return (
    <View style={[styles.strip, isTablet && styles.row, { paddingTop: insets.top }]}>
      <ThemedText numberOfLines={1} style={[styles.text, isTablet && styles.freeWidth]}>
        {member ? `${member.preferred_name}${separator}${clockInTime}` : 'Owner Mode'}
      </ThemedText>
      {printers.length > 0 && <Devices printers={printers} onDevicePress={onDevicePress} />}
    </View>
  )
}

function Devices({ printers, onDevicePress }: Props & { printers: SavedPrinter[] }) {
  return (
    <Pressable accessible={false} tabIndex={-1} onPress={openHardware} style={styles.devices}>
      {printers.map((printer) => (
        <Pressable
          key={printer.id}
          role="button"
          onPress={() => onDevicePress?.(printer)}
          style={styles.entry}
        >
          <View style={styles.rule} />
          <ThemedText numberOfLines={1} style={[styles.text, styles.printerName]}>
            {printer.name}
          </ThemedText>
        </Pressable>
      ))}
      <Pressable role="button" onPress={openHardware} style={styles.entry}>
        <View style={[styles.rule, styles.whiteRule]} />
        <ThemedText style={styles.text}>My devices</ThemedText>
      </Pressable>
    </Pressable>
  )
}

const styles = StyleSheet.create({
  strip: { paddingHorizontal: 16, backgroundColor: '#000000' },
  row: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  offline: { justifyContent: 'center', backgroundColor: '#D30000' },
  text: { flexShrink: 1, fontSize: 13, lineHeight: 28, fontFamily: Fonts.bold, color: '#ffffff' },
  reason: { lineHeight: 18, paddingVertical: 5 },
  freeWidth: { flex: 1 },
  devices: { flexDirection: 'row', flexWrap: 'wrap', flexShrink: 1, columnGap: 8 },
  entry: { flexDirection: 'row', alignItems: 'center', gap: 8, minWidth: 44, minHeight: 44 },
  rule: { width: 1, height: 16, backgroundColor: 'grey' },
  whiteRule: { backgroundColor: '#ffffff' },
  printerName: { maxWidth: 100, fontFamily: Fonts.regular },
})
