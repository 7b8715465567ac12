import type { ReactNode } from 'react'
import { useFormState } from 'react-hook-form'

import { FormSheet } from '@/components/ui/form/FormSheet'
import { ScanTarget } from '@/components/ui/form/ScanTarget'
import { UNSAVED_CHANGES } from '@/components/ui/form/useFormFlow'

import { announceScan } from '../barcode-scans'
import { barcodeTargetOf } from './fields/text-fields'
import { TileField } from './fields/TileField'
import type { ItemFormValues } from './item-form'
import type { ItemEditor } from './useItemEditor'

interface ItemFormSheetProps {
  editor: ItemEditor
  hasChanges: boolean
  /** False keeps the form open. */
  onSave: (values: ItemFormValues) => Promise<boolean>
  onSaved: () => void
  onClose: () => void
  children: ReactNode
}

/** The frame of an item's form, with its tile. As a route it is left without a question. */
export function ItemFormSheet({ editor, hasChanges, onSave, children, ...leaving }: ItemFormSheetProps) {
  const { form, isCreating, isRoute, complete } = editor
  const { isSubmitting } = useFormState({ control: form.control })
  return (
    <FormSheet
      {...leaving}
      form={form}
      frame={isRoute ? 'screen' : 'sheet'}
      size="medium"
      title={isCreating ? 'Create item' : 'Edit Item'}
      saveLabel={isSubmitting ? 'Saving...' : 'Save'}
      cancelLabel={isRoute && !isCreating ? 'Cancel' : undefined}
      hasChanges={!isRoute && hasChanges}
      discard={UNSAVED_CHANGES}
      onSave={(entered) => onSave(complete(entered))}
    >
      <ScanTarget onScan={(barcode) => announceScan(barcode, barcodeTargetOf(editor))}>
        <TileField editor={editor} />
        {children}
      </ScanTarget>
    </FormSheet>
  )
}
