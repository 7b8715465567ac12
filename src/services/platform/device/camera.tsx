import { Camera, CameraView, type BarcodeSettings } from 'expo-camera'
import { StyleSheet } from 'react-native'

import type { BarcodeCameraProps } from '@/types/barcode'

import { prepareDecoder } from './barcode-decoder'

const SYMBOLOGIES: BarcodeSettings = {
  barcodeTypes: ['ean13', 'ean8', 'upc_e', 'upc_a', 'code39', 'code128', 'qr'],
}

/** True when `BarcodeCamera` may be shown. */
export async function askForCamera(): Promise<boolean> {
  const [{ granted }] = await Promise.all([Camera.requestCameraPermissionsAsync(), prepareDecoder()])
  return granted
}

/** The back camera, as large as its parent. */
export function BarcodeCamera({ onRead, onFailed }: BarcodeCameraProps) {
  return (
    <CameraView
      facing="back"
      style={styles.fill}
      barcodeScannerSettings={SYMBOLOGIES}
      // On Android `data` is a shortened text to show, and `raw` is what the code says.
      onBarcodeScanned={({ raw, data, type }) => onRead({ barcode: raw ?? data, type })}
      onMountError={onFailed}
    />
  )
}

const styles = StyleSheet.create({ fill: { flex: 1 } })
