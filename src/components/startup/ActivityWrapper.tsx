import { usePathname } from 'expo-router'
import { useEffect } from 'react'
import { StyleSheet, View, type ViewProps } from 'react-native'

import { useActivityDetection } from '@/hooks/shell/useActivityDetection'

/** Every touch below it and every change of screen keep the register from locking itself. */
export function ActivityWrapper({ style, ...rest }: ViewProps) {
  const { panHandlers, notifyActivity } = useActivityDetection()
  const path = usePathname()
  useEffect(notifyActivity, [notifyActivity, path])
  return <View {...rest} {...panHandlers} style={[styles.fill, style]} />
}

const styles = StyleSheet.create({ fill: { flex: 1 } })
