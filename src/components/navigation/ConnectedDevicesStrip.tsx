import CloudOff from 'lucide-react-native/icons/cloud-off'
import { StyleSheet, View } from 'react-native'

import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { usePosLayout } from '@/hooks/layout/usePosLayout'
import { useNetwork } from '@/services/platform/network-handler'
import { useCurrentSession, useCurrentTeamMember } from '@/store/useTeamStore'

const timeOf = (time?: string) =>
  time ? new Date(time).toLocaleTimeString('en-US', { hour: '2-digit', minute: '2-digit' }) : ''

/** Tops the register: who works at it, or that it is offline. Its colour fills the room of the status bar too. */
export function ConnectedDevicesStrip() {
  const { isTablet, insets } = usePosLayout()
  const { isConnected, isInternetReachable } = useNetwork()
  const member = useCurrentTeamMember()
  const clockInTime = timeOf(useCurrentSession()?.clock_in_time)

  if (!isConnected || !isInternetReachable) {
    return (
      <View role="status" style={[styles.strip, styles.offline, { paddingTop: insets.top }]}>
        <CloudOff size={16} color="#ffffff" />
        <ThemedText style={styles.text}>No internet connection</ThemedText>
      </View>
    )
  }
  const separator = isTablet ? ' - Clocked in at ' : ' • '
  return (
    <View style={[styles.strip, { paddingTop: insets.top }]}>
      <ThemedText numberOfLines={1} style={styles.text}>
        {member ? `${member.preferred_name}${separator}${clockInTime}` : 'Owner Mode'}
      </ThemedText>
    </View>
  )
}

const styles = StyleSheet.create({
  strip: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 16,
    backgroundColor: '#000000',
  },
  offline: { justifyContent: 'center', backgroundColor: '#D30000' },
  text: { flexShrink: 1, fontSize: 13, lineHeight: 28, fontFamily: Fonts.bold, color: '#ffffff' },
})
