import { useState } from 'react'

import { Label } from '@/components/ui/Label'
import { useCreateVendor } from '@/hooks/queries/useExpenseWrites'
import { randomUUID } from '@/services/platform/device/random'

import { OptionalSection, VendorForm, type VendorModalProps } from './VendorForm'

export function CreateVendorModal(frame: VendorModalProps) {
  const [id] = useState(randomUUID)
  const create = useCreateVendor()

  return (
    <VendorForm
      {...frame}
      title="Create vendor"
      isSaving={create.isPending}
      onSave={(fields) => create.mutateAsync({ ...fields, id })}
    >
      <OptionalSection title="Vendor bank account details (optional)">
        <Label tone="muted">
          New vendor accounts are verified in 2-3 working days. Transfers can only take place after
          verification.
        </Label>
        <Label tone="muted">
          Once a vendor is saved you can request payment information from them directly.
        </Label>
      </OptionalSection>
    </VendorForm>
  )
}
