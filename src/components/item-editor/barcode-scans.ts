import { useEffect, useEffectEvent } from 'react'

import { appEvents } from '@/services/platform/events'

export const BARCODE_SCANNED_EVENT = 'BARCODE_SCANNED_EVENT'
export const BARCODE_SCANNER_CLOSED_EVENT = 'BARCODE_SCANNER_CLOSED_EVENT'

/** Takes the codes that the scanner's route reads for this target, and no others. */
export function useBarcodeScans(target: string, onCode: (barcode: string) => void): void {
  const take = useEffectEvent(onCode)
  useEffect(
    () =>
      appEvents.on(BARCODE_SCANNED_EVENT, (scan) => {
        if (scan.target === target) take(scan.barcode)
      }),
    [target],
  )
}

/** For a scanner that types. */
export const announceScan = (barcode: string, target: string): void =>
  appEvents.emit(BARCODE_SCANNED_EVENT, { barcode, type: 'keyboard', target })
