/*
 * Shows a blank view until the stored session has been looked up, then redirects to the tabs or to
 * onboarding.
 */
import { Redirect } from 'expo-router'
import { StyleSheet, View } from 'react-native'

import { useAuth } from '@/hooks/useAuth'

export default function Index() {
  const { initialized, session } = useAuth()
  if (!initialized) return <View style={styles.blank} />
  return <Redirect href={session ? '/(auth)/(tabs)' : '/(no-auth)/onboarding'} />
}

const styles = StyleSheet.create({ blank: { flex: 1, backgroundColor: '#ffffff' } })
