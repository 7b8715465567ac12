import { Label } from '@/components/ui/Label'
import { useCreateVendor } from '@/hooks/queries/useExpenseWrites'

import { OptionalSection, VendorForm, type VendorModalProps } from './VendorForm'

export function CreateVendorModal({ visible = true, ...frame }: VendorModalProps) {
  const create = useCreateVendor()
  if (!visible) return null

  return (
    <VendorForm {...frame} title="Create vendor" isSaving={create.isPending} onSave={create.mutateAsync}>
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
