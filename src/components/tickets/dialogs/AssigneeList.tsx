/*
 * Lists the team members as radio rows and reports the id of the one pressed. The choice is held
 * by the parent and comes back as selectedId, so a press shows only once the parent has taken it.
 */
import { useEffect } from 'react'

import { MemberAvatar } from '@/components/team/MemberAvatar'
import { CheckRow } from '@/components/ui/form/CheckRow'
import { LoadFailed, Waiting } from '@/components/ui/list/QueryView'
import { Section } from '@/components/ui/screen/Section'
import { useTeamMembers } from '@/hooks/queries/useTeam'
import { showAlert } from '@/services/platform/device/alert'
import { formatTeamMemberName } from '@/utils/names'

interface AssigneeListProps {
  selectedId: string | null
  onSelect: (memberId: string) => void
}

export function AssigneeList({ selectedId, onSelect }: AssigneeListProps) {
  const { data: members, error, isFetchedAfterMount, refetch } = useTeamMembers()

  useEffect(() => {
    // An error still cached from before this mount is not told until a fetch made since then has
    // ended.
    if (!error || !isFetchedAfterMount) return
    console.error('Error loading team members:', error)
    showAlert('Error', 'Failed to load team members. Please try again.')
  }, [error, isFetchedAfterMount])

  // Used only while there is no member data, so a list already loaded stays on screen when a later
  // fetch fails.
  const absence = error ? (
    <LoadFailed error={error} onRetry={refetch} />
  ) : (
    <Waiting text="Loading team members..." />
  )
  return (
    <Section title="Select Team Member" rows={Boolean(members?.length)}>
      {members?.map((member) => (
        <CheckRow
          key={member.id}
          role="radio"
          leading={<MemberAvatar member={member} />}
          title={formatTeamMemberName(member)}
          subtitle={member.job_role?.name}
          isChecked={member.id === selectedId}
          isSelected={member.id === selectedId}
          onPress={() => onSelect(member.id)}
        />
      )) ?? absence}
    </Section>
  )
}
