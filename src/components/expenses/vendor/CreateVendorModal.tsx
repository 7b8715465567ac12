/*
 * Creates a vendor through the shared form, under an id made once per mount, so that saving again
 * after a failure repeats that id.
 */
import { useState } from 'react'

import { useCreateVendor } from '@/hooks/queries/useExpenseWrites'
import { randomUUID } from '@/services/platform/device/random'

import { VendorForm, type VendorModalProps } from './VendorForm'

export function CreateVendorModal(frame: VendorModalProps) {
  const [id] = useState(randomUUID)
  const create = useCreateVendor()

  return (
    <VendorForm
      {...frame}
      title="Create vendor"
      isSaving={create.isPending}
      onSave={(fields) => create.mutateAsync({ ...fields, id })}
    />
  )
}
