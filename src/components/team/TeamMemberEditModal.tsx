/*
 * Loads one member and the job roles, then lets a snapshot of that member be edited. The outer
 * component chooses between the form, a waiting text and a not-found text, and closes itself when
 * a first load fails. The inner one owns the form state and the update mutation.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useForm } from 'react-hook-form'

import { EmptyState } from '@/components/ui/EmptyState'
import { Waiting } from '@/components/ui/list/QueryView'
import { Screen } from '@/components/ui/screen/Screen'
import { ScreenHeader } from '@/components/ui/screen/ScreenHeader'
import { useJobRoles, useTeamMember } from '@/hooks/queries/useTeam'
import { useUpdateTeamMember } from '@/hooks/queries/useTeamWrites'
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
  // Waits for a fresh read: the cached member may be outdated.
  const isLoaded = member.isFetchedAfterMount && member.data !== undefined && roles.data !== undefined
  // A failed refetch over data already held does not count, nor does a read that is being tried
  // again.
  const error = [member, roles].find((read) => read.isLoadingError && !read.isFetching)?.error

  // As an effect event it sees the latest onClose, while the effect depends on the error alone. A
  // new onClose from the parent therefore does not raise the alert again.
  const giveUp = useEffectEvent(() => {
    console.error('Error loading team member:', error)
    showAlert('Error', 'Failed to load team member data.')
    props.onClose()
  })
  useEffect(() => {
    if (error) giveUp()
  }, [error])

  // A later read neither refills the form nor closes it if the member was deleted: the save has to say so.
  const [opened, setOpened] = useState<TeamMember>()
  // Set during render, so React renders again at once. The comparison of ids ends that loop and
  // keeps the first snapshot.
  if (isLoaded && member.data && opened?.id !== memberId) setOpened(member.data)

  if (opened && opened.id === memberId) {
    // The key mounts a new form for another member, since useForm takes its default values only at
    // the start.
    return <StoredMemberForm key={memberId} {...props} member={withRole(opened, roles.data)} />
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

/** What any editor of the team may change. The rest may have been typed before another operator took over. */
const toOpenFields = (values: MemberFormValues) => {
  const { preferred_name, last_name, mobile_number, department_id, location } = values
  return { preferred_name, last_name, mobile_number, department_id, location }
}

function StoredMemberForm({ member, onMemberUpdated, ...frame }: EditProps & { member: TeamMember }) {
  const form = useForm({ defaultValues: toFormData(member) })
  const update = useUpdateTeamMember()
  const canRule = useTeamRights().canRule(member)

  // The update is reported at once, but onClose waits until OK is pressed.
  function onSaved() {
    onMemberUpdated?.()
    showAlert('Success', 'Team member updated successfully!', [{ text: 'OK', onPress: frame.onClose }])
  }

  // The rights at the time of the last render decide what is sent: without them toOpenFields drops
  // the PIN, the role and the other restricted fields from the edit.
  return (
    <MemberForm
      {...frame}
      member={member}
      form={form}
      isSaving={update.isPending}
      write={(_, edit) =>
        update.mutateAsync({ id: member.id, edit: canRule ? edit((values) => values) : edit(toOpenFields) })
      }
      onSaved={onSaved}
    />
  )
}
