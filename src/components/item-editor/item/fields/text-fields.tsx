import { useState } from 'react'
import { ActivityIndicator } from 'react-native'

import { Button } from '@/components/ui/Button'
import { FormField } from '@/components/ui/form/FormField'
import { IconButton } from '@/components/ui/IconButton'
import { Column } from '@/components/ui/layout'
import { usePalette } from '@/hooks/theme/usePalette'

import { AutoCreateScannerModal } from '../../AutoCreateScannerModal'
import { useBarcodeScans } from '../../barcode-scans'
import { BarcodeScannerSheet } from '../../BarcodeScannerSheet'
import { GeminiDescriptionModal } from '../../GeminiDescriptionModal'
import type { ItemEditor } from '../useItemEditor'

/** While an item is created from the list, it also takes a keyboard scanner's code for the barcode field. */
export function NameField({ editor, hint }: { editor: ItemEditor; hint?: string }) {
  const { form, isCreating, isRoute, change } = editor
  const [isCapturing, setCapturing] = useState(false)
  const capture = <IconButton bare icon="flash" label="Auto-create item" onPress={() => setCapturing(true)} />
  return (
    <>
      <FormField
        control={form.control}
        name="name"
        label="Item name"
        required
        hint={hint}
        suffix={isCreating && !isRoute && capture}
      />
      <AutoCreateScannerModal
        visible={isCapturing}
        targetId="create-item-auto-scanner"
        onBarcodeProcessed={(barcode) => barcode && change({ barcode })}
        onClose={() => setCapturing(false)}
      />
    </>
  )
}

export function DescriptionField({ editor: { form, values, change } }: { editor: ItemEditor }) {
  // The generator takes its keywords from the name when it is first opened, and keeps its result from then on.
  const [generator, setGenerator] = useState<'unused' | 'open' | 'closed'>('unused')
  return (
    <>
      <FormField
        control={form.control}
        name="description"
        label="Item description"
        multiline
        numberOfLines={4}
      />
      <Button
        compact
        variant="secondary"
        icon="sparkles"
        label="Generate description"
        onPress={() => setGenerator('open')}
      />
      {generator !== 'unused' && (
        <GeminiDescriptionModal
          visible={generator === 'open'}
          productName={values.name}
          onDescriptionGenerated={(description) => change({ description })}
          onClose={() => setGenerator('closed')}
        />
      )}
    </>
  )
}

export interface BarcodeLookup {
  isLookingUp: boolean
  onTyped: (text: string) => void
  onScanned: (code: string) => void
}

interface BarcodeFieldProps {
  editor: ItemEditor
  lookup?: BarcodeLookup
  hint?: string
  fill?: boolean
}

/** The name under which the item's barcode field takes codes. */
export const barcodeTargetOf = ({ itemId, isCreating }: Pick<ItemEditor, 'itemId' | 'isCreating'>) =>
  isCreating ? 'create-item' : `edit-item-${itemId}`

export function BarcodeField({ editor, lookup, hint, fill }: BarcodeFieldProps) {
  const { form, change } = editor
  const [isScanning, setScanning] = useState(false)

  function take(barcode: string) {
    change({ barcode })
    lookup?.onScanned(barcode)
  }
  useBarcodeScans(barcodeTargetOf(editor), take)

  const scan = (
    <IconButton bare icon="barcode-outline" label="Scan barcode" onPress={() => setScanning(true)} />
  )
  return (
    <>
      <FormField
        control={form.control}
        name="barcode"
        label="Barcode (optional)"
        hint={lookup?.isLookingUp ? 'Looking up product info...' : hint}
        fill={fill}
        autoCapitalize="none"
        autoCorrect={false}
        suffix={lookup?.isLookingUp ? <Busy /> : scan}
        onChangeText={lookup?.onTyped}
      />
      {isScanning && <BarcodeScannerSheet onScanned={take} onClose={() => setScanning(false)} />}
    </>
  )
}

const Busy = () => (
  <Column padding="md">
    <ActivityIndicator color={usePalette().primary} />
  </Column>
)
