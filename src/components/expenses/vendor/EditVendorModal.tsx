/*
 * Edits a stored vendor in the shared form and puts a delete button below its fields. A save sends
 * the vendor's id with the edit from the form, not the full fields. The form is keyed by vendor
 * id, so selecting another vendor starts it anew. Deletion runs apart from saving: permission,
 * question, mutation, then closing.
 */
import { Button } from '@/components/ui/Button'
import { confirm } from '@/components/ui/confirm'
import { Field } from '@/components/ui/form/Field'
import { Label } from '@/components/ui/Label'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { useDeleteVendor, useUpdateVendor } from '@/hooks/queries/useExpenseWrites'
import { useIsShown } from '@/hooks/useIsShown'
import type { Vendor } from '@/types/expense'

import { OptionalSection, VendorForm, type VendorModalProps } from './VendorForm'

export function EditVendorModal({ vendor, ...frame }: VendorModalProps & { vendor: Vendor }) {
  const update = useUpdateVendor()
  const deletion = useDeleteVendor()
  const may = usePermissionGuard('pos')
  const isShown = useIsShown()

  async function deleteVendor() {
    // Comes before the question, so a user without the right is not asked to confirm.
    if (!may('delete')) return
    const isSure = await confirm({
      title: 'Delete Vendor',
      message: `Are you sure you want to delete ${vendor.name}? This action cannot be undone.`,
      confirmText: 'Delete',
      isDestructive: true,
    })
    if (!isSure) return
    await deletion.mutateAsync(vendor.id)
    // Asked after the wait, as the form may have gone by then. A failed deletion throws above,
    // which leaves the form open.
    if (isShown()) frame.onClose()
  }

  return (
    <VendorForm
      key={vendor.id}
      {...frame}
      title="Edit vendor"
      vendor={vendor}
      isSaving={update.isPending}
      onSave={(_, edit) => update.mutateAsync({ id: vendor.id, edit })}
    >
      {vendor.default_category ? (
        <OptionalSection title="Additional details (optional)" startsOpen>
          <Field label="Default category">
            <Label>{vendor.default_category}</Label>
          </Field>
        </OptionalSection>
      ) : null}
      <Button
        variant="danger"
        label={deletion.isPending ? 'Deleting...' : 'Delete vendor'}
        onPress={deleteVendor}
      />
    </VendorForm>
  )
}
