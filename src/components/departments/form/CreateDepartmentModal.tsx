/*
 * Shows the form for a new department and writes it under an id made on this side. A successful
 * save sets isSaved, which locks the fields, blocks another save with the success text, and starts
 * a timer that closes the form. A refused or failed save leaves the form open for another try.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useForm, useWatch } from 'react-hook-form'

import { FormField } from '@/components/ui/form/FormField'
import { FormSheet } from '@/components/ui/form/FormSheet'
import { UNSAVED_CHANGES } from '@/components/ui/form/useFormFlow'
import { Label } from '@/components/ui/Label'
import { Card } from '@/components/ui/layout'
import { Section } from '@/components/ui/screen/Section'
import { TilePreview } from '@/components/ui/Tile'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { useCreateDepartment } from '@/hooks/queries/useDepartmentWrites'
import { randomUUID } from '@/services/platform/device/random'

import {
  alertFailure,
  alertInvalid,
  type DepartmentFormValues,
  NAME_MISSING,
  NAME_RULES,
  toPayload,
} from './department-form'

/**
 * How long the success text stays in view before the form closes by itself.
 */
const CLOSES_AFTER_MS = 1500

const EXAMPLES = [
  '• Kitchen - Food preparation and cooking',
  '• Bar - Beverages and cocktails',
  '• Pastry - Desserts and baked goods',
  '• Front of House - Service and customer interaction',
  '• Catering - Off-site events and large orders',
]

/** Mounted only while it is open. */
export function CreateDepartmentModal({ onClose }: { onClose: () => void }) {
  const form = useForm<DepartmentFormValues>({ defaultValues: { name: '', description: '' } })
  const { control } = form
  // Watched so that the preview, the reason for not saving and the check for unsaved entries
  // follow the typing.
  const [name, description] = useWatch({ control, name: ['name', 'description'] })
  // The function is passed, not called, so React runs it once at mounting. A retry after a failure
  // sends the same id again and can't create a second department under another one.
  const [id] = useState(randomUUID)
  const [isSaved, setSaved] = useState(false)
  const may = usePermissionGuard('inventory')
  const create = useCreateDepartment()

  // Always reaches the latest onClose without being a dependency of the effect; otherwise a parent
  // passing a new function at each render would restart the timer.
  const close = useEffectEvent(onClose)
  useEffect(() => {
    if (!isSaved) return
    const timer = setTimeout(() => close(), CLOSES_AFTER_MS)
    // If the form is closed by hand during the wait, the timer is dropped and onClose isn't called
    // a second time.
    return () => clearTimeout(timer)
  }, [isSaved])

  // Gives false without the permission and, through alertFailure, after a failed write. The catch
  // also keeps the rejection from going unhandled.
  const save = (values: DepartmentFormValues) =>
    may('create') &&
    create.mutateAsync({ id, ...toPayload(values) }).catch((error) => alertFailure('create', error))

  // A name of spaces alone trims to nothing, so it blocks saving just as an empty one does and
  // doesn't count as an unsaved entry.
  return (
    <FormSheet
      form={form}
      title="Create department"
      cannotSave={isSaved ? 'Department created successfully' : !name.trim() && NAME_MISSING}
      hasChanges={Boolean(name.trim() || description.trim())}
      discard={UNSAVED_CHANGES}
      onInvalid={alertInvalid}
      onSave={save}
      onSaved={() => setSaved(true)}
      onClose={onClose}
    >
      <TilePreview icon="business-outline" name={name || 'Department'} />
      <Section title="Details">
        <FormField
          control={control}
          name="name"
          label="Department name"
          placeholder="e.g., Kitchen, Bar, Pastry, Front of House"
          rules={NAME_RULES}
          editable={!isSaved}
        />
        <FormField
          control={control}
          name="description"
          label="Description (optional)"
          placeholder="Describe what this department handles..."
          multiline
          editable={!isSaved}
        />
      </Section>
      <Card gap="xs">
        <Label kind="strong">Common department examples:</Label>
        {EXAMPLES.map((example) => (
          <Label key={example} kind="caption" tone="muted">
            {example}
          </Label>
        ))}
      </Card>
    </FormSheet>
  )
}
