import { ActivityIndicator, StyleSheet, View, type ActivityIndicatorProps } from 'react-native'

import { SPACE } from '@/constants/layout'

import { ModalLayer } from './ModalLayer'
import { WaitingFor } from './WaitingFor'

interface FullScreenLoaderProps {
  visible?: boolean
  backgroundColor?: string
  spinnerColor?: string
  spinnerSize?: ActivityIndicatorProps['size']
  /** What is waited for, where that may take long. */
  step?: string
}

/** Covers the screen and cannot be dismissed by the user. */
export function FullScreenLoader({
  visible = true,
  backgroundColor = '#007AFF',
  spinnerColor = '#FFFFFF',
  spinnerSize = 'large',
  step,
}: FullScreenLoaderProps) {
  return (
    <ModalLayer visible={visible} transparent={false} label="Loading">
      <View style={[styles.cover, { backgroundColor }]}>
        <ActivityIndicator accessibilityLabel="Loading" color={spinnerColor} size={spinnerSize} />
        {step && <WaitingFor step={step} color={spinnerColor} />}
      </View>
    </ModalLayer>
  )
}

const styles = StyleSheet.create({
  cover: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: SPACE.lg, padding: SPACE.xl },
})
