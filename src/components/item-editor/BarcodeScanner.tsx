import { useLocalSearchParams } from 'expo-router'

import { handleBack } from '@/services/domain/app-functions'
import { appEvents } from '@/services/platform/events'

import { BARCODE_SCANNED_EVENT, BARCODE_SCANNER_CLOSED_EVENT } from './barcode-scans'
import { Scanner } from './scanner/Scanner'

/** The camera as a route. It closes itself: whoever listens to its events must not go back too. */
export function BarcodeScanner() {
  const { fromScreen, target } = useLocalSearchParams<{ fromScreen?: string; target?: string }>()
  return (
    <Scanner
      onScanned={(read) => {
        console.log('[BarcodeScanner] Barcode scanned:', read.type, read.barcode, target, fromScreen)
        appEvents.emit(BARCODE_SCANNED_EVENT, { ...read, target })
      }}
      onClose={() => {
        appEvents.emit(BARCODE_SCANNER_CLOSED_EVENT, { fromScreen, target })
        handleBack()
      }}
    />
  )
}
