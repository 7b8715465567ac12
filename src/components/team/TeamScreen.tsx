/*
 * Shows the team as a searchable list beside or before the details of one member, and opens the
 * create and edit forms in the same detail pane. Two states steer it: view says what the pane
 * holds, and selectedId whom it is about. Rows and the add button change them through leaveForm,
 * so that an open form can object first; the forms lead back to the details when they close.
 */
import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { leaveForm } from '@/components/ui/form/OpenForm'
import { IconButton } from '@/components/ui/IconButton'
import { QueryList } from '@/components/ui/list/QueryList'
import { Waiting } from '@/components/ui/list/QueryView'
import { MasterDetail } from '@/components/ui/screen/MasterDetail'
import { Screen } from '@/components/ui/screen/Screen'
import { ScreenHeader } from '@/components/ui/screen/ScreenHeader'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { handleBack } from '@/services/domain/app-functions'
import { useCanCreateTeam } from '@/store/useTeamStore'

import { MemberDetails } from './directory/MemberDetails'
import { MemberRow } from './directory/MemberRow'
import { searchMembers } from './directory/members'
import { useDirectory } from './directory/useDirectory'
import { TeamMemberCreateModal } from './TeamMemberCreateModal'
import { TeamMemberEditModal } from './TeamMemberEditModal'
import { useTeamRights } from './useTeamRights'

const NO_MEMBERS = {
  iconName: 'people-outline',
  title: 'No Team Members Yet',
  subtitle: 'Add your first team member to start building your staff list.',
} as const

const NO_MATCH = {
  iconName: 'people-outline',
  title: 'No Staff Found',
  subtitle: 'No team members match your search criteria. Try adjusting your query.',
} as const

export function TeamScreen() {
  const directory = useDirectory()
  const isTablet = useIsTablet()
  const canCreate = useCanCreateTeam()
  const { mayCreate, mayEdit } = useTeamRights()
  const [search, setSearch] = useState('')
  // On a tablet "list" still shows the selected member's details, since both panes are visible; on
  // a phone it leaves the list alone.
  const [view, setView] = useState<'list' | 'details' | 'create' | 'edit'>('list')
  const [selectedId, setSelectedId] = useState<string>()

  const members = directory.data ?? []
  const listed = searchMembers(members, search)
  // Looked up among all members and not among those listed, so a search does not change whose
  // details are open. An unknown id falls back to the first member.
  const selected = members.find(({ id }) => id === selectedId) ?? members[0]
  // The first stays selected when a new member is sorted in before it. An open form keeps to its member, gone or not.
  if (selected && selected.id !== selectedId && view !== 'edit') setSelectedId(selected.id)

  const showList = () => setView('list')
  // Does nothing while the create form is open already, and asks for the right before an open form
  // is given up.
  const add = () => view !== 'create' && mayCreate() && leaveForm(() => setView('create'))
  const form = { presentation: 'embedded', onClose: () => setView('details') } as const

  function detail() {
    // The form reports the new id before it calls onClose, so the details open on the member just
    // created.
    if (view === 'create') return <TeamMemberCreateModal {...form} onMemberCreated={setSelectedId} />
    if (view === 'edit') return <TeamMemberEditModal {...form} memberId={selectedId} />
    // With null the placeholder takes the pane: on a tablet when the search matches nobody, on a
    // phone while the list is in front.
    if (!selected || (isTablet ? listed.length === 0 : view === 'list')) return null
    return (
      <>
        {!isTablet && <ScreenHeader title="Staff Details" onBack={showList} />}
        <MemberDetails member={selected} onEdit={() => mayEdit() && setView('edit')} />
      </>
    )
  }

  const addButton = isTablet ? (
    <Button compact icon="person-add-outline" label="Add Member" onPress={add} />
  ) : (
    <IconButton icon="person-add-outline" label="Add Member" onPress={add} />
  )
  const list = (
    <>
      <ScreenHeader title="Team" onBack={handleBack} actions={canCreate && addButton} />
      <QueryList
        query={directory}
        rows={listed}
        keyOf={({ id }) => id}
        search={{
          placeholder: 'Search staff members...',
          value: search,
          onChange: setSearch,
          noMatch: NO_MATCH,
        }}
        empty={NO_MEMBERS}
        renderRow={(member) => (
          <MemberRow
            member={member}
            isSelected={member.id === selectedId}
            onPress={() =>
              leaveForm(() => {
                // Both are set inside leaveForm, so a refusal to leave the form keeps the
                // selection as well as the view.
                setSelectedId(member.id)
                setView('details')
              })
            }
          />
        )}
      />
    </>
  )

  // The placeholder waits during the first load and then shows a count of zero. After a load that
  // failed without data it shows nothing, so a failure does not look like an empty team.
  return (
    <Screen>
      <MasterDetail
        master={list}
        detail={detail()}
        onCloseDetail={showList}
        placeholder={
          directory.isPending ? (
            <Waiting text="Loading staff data..." />
          ) : (
            directory.data && <EmptyState iconName="people-outline" title="0" subtitle="Team Members" />
          )
        }
      />
    </Screen>
  )
}
