import { useState } from 'react'

import { FloatingModal } from '@/components/ui/FloatingModal'
import { Label } from '@/components/ui/Label'
import { Page } from '@/components/ui/screen/Screen'
import { formatBarcode, validateBarcode } from '@/services/domain/pos-service/barcodes'

import { CodeSources } from './scanner/CodeSources'

interface AutoCreateScannerModalProps {
  visible: boolean
  onClose: () => void
  /** Called with the formatted code. */
  onBarcodeProcessed: (barcode: string) => void
  title?: string
  /** The target under which it takes codes from the camera's route. */
  targetId?: string
}

/** Captures one barcode for a form. The last one is still offered at the next opening. */
export function AutoCreateScannerModal({
  visible,
  onClose,
  onBarcodeProcessed,
  title = 'Auto-create item',
  targetId = 'auto-create-scanner',
}: AutoCreateScannerModalProps) {
  const [code, setCode] = useState('')
  if (!visible) return null

  function capture(scanned: string) {
    if (validateBarcode(scanned)) setCode(formatBarcode(scanned))
  }
  function select() {
    onBarcodeProcessed(code)
    onClose()
  }

  return (
    <FloatingModal
      visible
      title={title}
      confirmText="Select"
      confirmDisabled={!code}
      onClose={onClose}
      onConfirm={select}
    >
      <Page>
        <CodeSources target={targetId} onCode={capture} />
        {code ? (
          <Label kind="title" center aria-live="polite">
            {code}
          </Label>
        ) : null}
      </Page>
    </FloatingModal>
  )
}
