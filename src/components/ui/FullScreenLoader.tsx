import { ActivityIndicator, StyleSheet, View, type ActivityIndicatorProps } from 'react-native'
import { ModalLayer } from '@/components/ui/ModalLayer'

interface FullScreenLoaderProps {
  visible?: boolean
  backgroundColor?: string
  spinnerColor?: string
  spinnerSize?: ActivityIndicatorProps['size']
}

/** Covers the screen and cannot be dismissed by the user. */
export function FullScreenLoader({
  visible = true,
  backgroundColor = '#007AFF',
  spinnerColor = '#FFFFFF',
  spinnerSize = 'large',
}: FullScreenLoaderProps) {
  return (
    <ModalLayer visible={visible} transparent={false} label="Loading">
      <View style={[styles.cover, { backgroundColor }]}>
        <ActivityIndicator accessibilityLabel="Loading" color={spinnerColor} size={spinnerSize} />
      </View>
    </ModalLayer>
  )
}

const styles = StyleSheet.create({ cover: { flex: 1, alignItems: 'center', justifyContent: 'center' } })
