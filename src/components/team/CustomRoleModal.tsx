/*
 * Collects the name, description, level and permissions of a new role in a form sheet and creates
 * the role on saving. The caller receives the stored role through `onCreated` before the sheet
 * reports itself saved, which resets the form and closes it. The form state lives in this
 * component and not in the sheet, so the component has to stay mounted for entries to outlast
 * hiding.
 */
import { useState } from 'react'
import { useForm, useWatch } from 'react-hook-form'

import { FormField } from '@/components/ui/form/FormField'
import { FormSheet } from '@/components/ui/form/FormSheet'
import { useCreateJobRole } from '@/hooks/queries/useTeamWrites'
import type { JobRole } from '@/types/team'

import { PermissionMatrix } from './role-form/PermissionMatrix'
import { createRoleFormData, DEFAULT_LEVEL, type RoleFormValues, toNewRole } from './role-form/values'
import { useTeamRights } from './useTeamRights'

interface CustomRoleModalProps {
  visible: boolean
  onClose: () => void
  onCreated: (role: JobRole) => void
}

/** Keeps its entries while it is hidden, so closing it asks nothing. */
export function CustomRoleModal({ visible, onClose, onCreated }: CustomRoleModalProps) {
  // Passed as an initializer, so the default values are made once and stay the same object across
  // renders.
  const [defaultValues] = useState(createRoleFormData)
  const form = useForm({ defaultValues })
  const { control } = form
  // Watched so that the save button follows the typing; a name of blanks only still blocks it.
  const name = useWatch({ control, name: 'name' })
  const create = useCreateJobRole()
  const { mayCreateRole } = useTeamRights()

  async function save(values: RoleFormValues) {
    // Without the right to create roles nothing is sent, and false reports that nothing was saved.
    if (!mayCreateRole()) return false
    // If the creation fails, the error leaves `save` here, so `onCreated` is not called.
    onCreated(await create.mutateAsync(toNewRole(values)))
    return true
  }

  function onSaved() {
    // Needed because the form outlives the sheet: the next opening would otherwise show the role
    // just made.
    form.reset(createRoleFormData())
    onClose()
  }

  // Must stay below the hooks, which have to run in the same order whether the sheet is visible or
  // not.
  if (!visible) return null
  return (
    <FormSheet
      form={form}
      title="Create Custom Role"
      saveLabel={create.isPending ? 'Creating...' : 'Create role'}
      cannotSave={!name.trim() && 'Enter a role name first.'}
      hasChanges={false}
      onSave={save}
      onSaved={onSaved}
      onClose={onClose}
    >
      <FormField
        control={control}
        name="name"
        label="Role name"
        required
        placeholder="e.g. Floor Supervisor"
      />
      <FormField
        control={control}
        name="description"
        label="Description"
        placeholder="What can this role do?"
        multiline
      />
      <FormField
        control={control}
        name="level"
        label="Level (higher = more access)"
        placeholder={String(DEFAULT_LEVEL)}
        keyboardType="numeric"
      />
      <PermissionMatrix control={control} />
    </FormSheet>
  )
}
