/*
 * Keeps the form state and the create mutation of a new team member and hands both to MemberForm,
 * which calls write to save and onSaved afterwards. The job role is filled in by an effect,
 * because the roles may load after the form is shown.
 */
import { useEffect, useState } from 'react'
import { useForm } from 'react-hook-form'

import { useJobRoles } from '@/hooks/queries/useTeam'
import { useCreateTeamMember } from '@/hooks/queries/useTeamWrites'
import { showAlert } from '@/services/platform/device/alert'
import { randomUUID } from '@/services/platform/device/random'

import { MemberForm, type MemberFormFrame } from './member-form/MemberForm'
import { createInitialFormData, findDefaultRole, type MemberFormValues } from './member-form/values'

interface TeamMemberCreateModalProps extends MemberFormFrame {
  onMemberCreated?: (id: string) => void
}

/** Mounted only while it is open. */
export function TeamMemberCreateModal({ onMemberCreated, ...frame }: TeamMemberCreateModalProps) {
  // Drawn once per mount, so that pressing save again after a lost answer sends the same id and
  // not a second member.
  const [id] = useState(randomUUID)
  const form = useForm<MemberFormValues>({ defaultValues: createInitialFormData() })
  const create = useCreateTeamMember()
  const defaultRoleId = findDefaultRole(useJobRoles().data)?.id

  useEffect(() => {
    // A role that is already chosen stays; only an empty one gets the default.
    if (defaultRoleId && !form.getValues('job_role_id')) form.setValue('job_role_id', defaultRoleId)
  }, [form, defaultRoleId])

  function onSaved() {
    onMemberCreated?.(id)
    // The service tells whether their PIN could be mailed, once that is known.
    showAlert('Success', 'Team member created successfully.')
    frame.onClose()
  }

  return (
    <MemberForm
      {...frame}
      form={form}
      isSaving={create.isPending}
      write={({ pin_code = '', ...values }) => create.mutateAsync({ ...values, pin_code, id })}
      onSaved={onSaved}
    />
  )
}
