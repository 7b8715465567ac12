import { router } from 'expo-router'

import { IconButton } from '@/components/ui/IconButton'

/** Opens the camera for whoever listens with `useBarcodeScans` under this target. */
export const ScanButton = ({ target }: { target: string }) => (
  <IconButton
    bare
    icon="barcode-outline"
    tone="primary"
    label="Scan barcode"
    onPress={() => router.push({ pathname: '/(auth)/(modals)/barcode-scanner', params: { target } })}
  />
)
