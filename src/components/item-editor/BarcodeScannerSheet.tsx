import { ModalLayer } from '@/components/ui/ModalLayer'
import { RISE } from '@/components/ui/motion'

import { Scanner } from './scanner/Scanner'

interface BarcodeScannerSheetProps {
  visible?: boolean
  onScanned: (barcode: string) => void
  /** Also called after a read. */
  onClose: () => void
}

/** The camera for a form that is a sheet: a route would open beneath that. */
export function BarcodeScannerSheet({ visible = true, onScanned, onClose }: BarcodeScannerSheetProps) {
  if (!visible) return null
  return (
    <ModalLayer label="Scan Barcode" animationType={RISE} onRequestClose={onClose}>
      <Scanner onScanned={({ barcode }) => onScanned(barcode)} onClose={onClose} />
    </ModalLayer>
  )
}
