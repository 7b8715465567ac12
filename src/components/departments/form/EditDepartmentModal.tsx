/*
 * Edits the name and description of an existing department. Saving first works out which fields
 * differ: with none, it says so and sends nothing; otherwise it asks for permission and sends the
 * edit. As in the create form, a result of false keeps the form open.
 */
import { useState } from 'react'
import { useForm, useWatch } from 'react-hook-form'

import { FormField } from '@/components/ui/form/FormField'
import { FormSheet } from '@/components/ui/form/FormSheet'
import type { EditOf } from '@/components/ui/form/useFormFlow'
import { Notice } from '@/components/ui/Notice'
import { Section } from '@/components/ui/screen/Section'
import { TilePreview } from '@/components/ui/Tile'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { useUpdateDepartment } from '@/hooks/queries/useDepartmentWrites'
import { showAlert } from '@/services/platform/device/alert'
import type { Department } from '@/types/catalog'

import {
  alertFailure,
  alertInvalid,
  type DepartmentFormValues,
  NAME_MISSING,
  NAME_RULES,
  toPayload,
} from './department-form'

const NO_CHANGES = 'No changes detected'

interface EditDepartmentModalProps {
  department: Department
  onClose: () => void
}

/** Mounted only while it is open. */
export function EditDepartmentModal({ department, onClose }: EditDepartmentModalProps) {
  // A missing description becomes an empty string, since a text field needs one; toPayload turns a
  // blank back into null on the way out.
  const form = useForm<DepartmentFormValues>({
    defaultValues: { name: department.name, description: department.description ?? '' },
  })
  const { control } = form
  // While the field is empty the preview falls back to the stored name, though saving is blocked.
  const name = useWatch({ control, name: 'name' })
  // Set by a save that found nothing to send, and cleared by typing in either field, so the notice
  // never outlives the state it describes.
  const [isUnchanged, setUnchanged] = useState(false)
  const may = usePermissionGuard('inventory')
  const update = useUpdateDepartment()

  // The entered values go unused, because editOf, given toPayload, supplies the edit with its
  // changed fields.
  function save(_: DepartmentFormValues, editOf: EditOf<DepartmentFormValues>) {
    const edit = editOf(toPayload)
    // Stops before the permission is asked and before any request. The alert tells it once, and
    // the notice below the fields stays until something is typed.
    if (Object.keys(edit.changed).length === 0) {
      setUnchanged(true)
      showAlert('Validation Error', NO_CHANGES)
      return false
    }
    // False without the permission or after a failure, which alertFailure has already reported.
    return (
      may('update') &&
      update.mutateAsync({ id: department.id, edit }).catch((error) => alertFailure('update', error))
    )
  }

  // hasChanges is fixed at false and no discard wording is passed, unlike in the create form, so
  // this one reports no unsaved entries when it is closed.
  return (
    <FormSheet
      form={form}
      title="Edit department"
      saveLabel={update.isPending ? 'Saving...' : 'Save'}
      cannotSave={!name.trim() && NAME_MISSING}
      hasChanges={false}
      onInvalid={alertInvalid}
      onSave={save}
      onClose={onClose}
    >
      <TilePreview icon="business-outline" name={name || department.name} color={department.tile_color} />
      <Section title="Details">
        <FormField
          control={control}
          name="name"
          label="Department Name"
          placeholder="Department name"
          rules={NAME_RULES}
          onChangeText={() => setUnchanged(false)}
        />
        <FormField
          control={control}
          name="description"
          label="Description (optional)"
          placeholder="Description"
          multiline
          onChangeText={() => setUnchanged(false)}
        />
      </Section>
      {isUnchanged && <Notice tone="danger" text={NO_CHANGES} />}
    </FormSheet>
  )
}
