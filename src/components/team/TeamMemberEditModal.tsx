import { useEffect, useEffectEvent } from 'react'
import { useForm } from 'react-hook-form'

import { EmptyState } from '@/components/ui/EmptyState'
import { Waiting } from '@/components/ui/list/QueryView'
import { Screen } from '@/components/ui/screen/Screen'
import { ScreenHeader } from '@/components/ui/screen/ScreenHeader'
import { useJobRoles, useTeamMember } from '@/hooks/queries/useTeam'
import { useUpdateTeamMember } from '@/hooks/queries/useTeamWrites'
import { isBusinessOwnerTeamMember } from '@/services/domain/team-owner'
import { showAlert } from '@/services/platform/device/alert'
import type { TeamMember } from '@/types/team'

import { withRole } from './directory/members'
import { MemberForm, type MemberFormFrame, TEXTS } from './member-form/MemberForm'
import { type MemberFormValues, toFormData } from './member-form/values'
import { useTeamRights } from './useTeamRights'

interface EditProps extends MemberFormFrame {
  onMemberUpdated?: () => void
}

/** Mounted only while it is open. */
export function TeamMemberEditModal({ memberId, ...props }: EditProps & { memberId?: string }) {
  const member = useTeamMember(memberId)
  const roles = useJobRoles()
  // A save writes every field, so the form starts from a read of its own and not from an earlier one.
  const isLoaded = member.isFetchedAfterMount && member.data !== undefined && roles.data !== undefined
  const error = [member, roles].find((read) => read.isLoadingError && !read.isFetching)?.error

  const giveUp = useEffectEvent(() => {
    console.error('Error loading team member:', error)
    showAlert('Error', 'Failed to load team member data.')
    props.onClose()
  })
  useEffect(() => {
    if (error) giveUp()
  }, [error])

  if (isLoaded && member.data) {
    return <StoredMemberForm key={memberId} {...props} member={withRole(member.data, roles.data)} />
  }
  const absence = (
    <>
      <ScreenHeader title={TEXTS.edit.title} onClose={props.onClose} />
      {isLoaded ? (
        <EmptyState iconName="person-outline" title="Team member not found." />
      ) : (
        <Waiting text="Loading team member..." />
      )}
    </>
  )
  return props.presentation === 'embedded' ? absence : <Screen>{absence}</Screen>
}

function StoredMemberForm({ member, onMemberUpdated, ...frame }: EditProps & { member: TeamMember }) {
  const form = useForm({ defaultValues: toFormData(member) })
  const update = useUpdateTeamMember()
  const isOwnerRecord = isBusinessOwnerTeamMember(member)
  const knowsPin = useTeamRights().canSeePin(isOwnerRecord)

  // A save with the PIN or the role mails the PIN. Who may not see it neither sends that mail nor says where it goes.
  function write(values: MemberFormValues) {
    const { pin_code: _pin, job_role_id: _role, email: _email, ...others } = values
    return update.mutateAsync({ id: member.id, updates: knowsPin ? values : others })
  }

  function onSaved() {
    onMemberUpdated?.()
    showAlert('Success', 'Team member updated successfully!', [{ text: 'OK', onPress: frame.onClose }])
  }

  return (
    <MemberForm
      {...frame}
      mode="edit"
      form={form}
      isOwnerRecord={isOwnerRecord}
      isSaving={update.isPending}
      write={write}
      onSaved={onSaved}
    />
  )
}
