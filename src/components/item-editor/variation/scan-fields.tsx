import { useState } from 'react'
import type { UseFormReturn } from 'react-hook-form'

import { FormField } from '@/components/ui/form/FormField'
import { IconButton } from '@/components/ui/IconButton'

import { AutoCreateScannerModal } from '../AutoCreateScannerModal'
import { useBarcodeScans } from '../barcode-scans'
import { BarcodeScannerSheet } from '../BarcodeScannerSheet'
import type { VariationFormValues } from './variation-form'

type Form = UseFormReturn<VariationFormValues>

const takeCode = (form: Form) => (code: string) => form.setValue('barcode', code, { shouldDirty: true })

/** With a target it offers a keyboard scanner's code, which goes into the barcode field. */
export function NameField({ form, target }: { form: Form; target: string | null }) {
  const [isCapturing, setCapturing] = useState(false)
  const title = 'Auto-create variation'
  return (
    <>
      <FormField
        control={form.control}
        name="name"
        label="Name"
        required
        suffix={target && <IconButton bare icon="flash" label={title} onPress={() => setCapturing(true)} />}
      />
      {target ? (
        <AutoCreateScannerModal
          visible={isCapturing}
          title={title}
          targetId={target}
          onBarcodeProcessed={takeCode(form)}
          onClose={() => setCapturing(false)}
        />
      ) : null}
    </>
  )
}

export function BarcodeField({ form, target, fill }: { form: Form; target: string; fill: boolean }) {
  const [isScanning, setScanning] = useState(false)
  useBarcodeScans(target, takeCode(form))
  return (
    <>
      <FormField
        control={form.control}
        name="barcode"
        label="Barcode (optional)"
        fill={fill}
        autoCapitalize="none"
        autoCorrect={false}
        suffix={
          <IconButton bare icon="barcode-outline" label="Scan barcode" onPress={() => setScanning(true)} />
        }
      />
      {isScanning && <BarcodeScannerSheet onScanned={takeCode(form)} onClose={() => setScanning(false)} />}
    </>
  )
}
