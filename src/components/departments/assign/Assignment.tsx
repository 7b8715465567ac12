import { useMemo, useState } from 'react'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { CheckRow } from '@/components/ui/form/CheckRow'
import { Label } from '@/components/ui/Label'
import { Column, Divider, Row } from '@/components/ui/layout'
import { QueryList } from '@/components/ui/list/QueryList'
import type { QueryState } from '@/components/ui/list/QueryView'
import { SearchBox } from '@/components/ui/list/SearchBox'
import { Screen } from '@/components/ui/screen/Screen'
import { Footer } from '@/components/ui/screen/SideDrawer'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { useIsShown } from '@/hooks/useIsShown'
import { showAlert } from '@/services/platform/device/alert'

import type { Kind } from './kinds'

interface AssignmentProps<Candidate> {
  kind: Kind<Candidate>
  /** The name of the department or category that receives them. */
  target: string
  /** What is said when nothing is left to assign. */
  allAssigned: string
  query: QueryState<unknown>
  candidates: readonly Candidate[] | undefined
  assign: (ids: string[]) => Promise<unknown>
  isRoute?: boolean
  onAssigned?: () => void
  onClose: () => void
}

/** Puts some of a list into one department or category. Mounted only while it is open. */
export function Assignment<Candidate extends { id: string }>(props: AssignmentProps<Candidate>) {
  const { kind, target, allAssigned, query, candidates, assign, isRoute, onAssigned, onClose } = props
  const may = usePermissionGuard('inventory')
  const [search, setSearch] = useState('')
  const [isAssigning, setAssigning] = useState(false)
  const shown = useMemo(() => matching(candidates ?? [], search, kind), [candidates, search, kind])
  const { selected, isAllSelected, toggle, toggleAll } = useSelection(shown)
  const isShown = useIsShown()

  async function confirm() {
    if (!may('update')) return
    setAssigning(true)
    const isAssigned = await assign([...selected]).then(
      () => true,
      () => false,
    )
    setAssigning(false)
    if (!isAssigned) return showAlert('Error', kind.failure)
    if (kind.success) showAlert('Success', kind.success(selected.size, target))
    onAssigned?.()
    if (isShown()) onClose()
  }

  const title = `Assign ${kind.plural} to ${target}`
  const body = (
    <>
      {candidates && (
        <>
          <Column gap="xs" padding="lg" style={{ paddingBottom: 0 }}>
            <SearchBox placeholder={`Search ${kind.plural}...`} value={search} onChangeText={setSearch} />
            <Row>
              <Label fill tone="muted">{`${selected.size} of ${shown.length} ${kind.selected}`}</Label>
              {shown.length > 0 && (
                <Button
                  compact
                  variant="text"
                  label={isAllSelected ? 'Deselect All' : 'Select All'}
                  onPress={toggleAll}
                />
              )}
            </Row>
          </Column>
          {shown.length > 0 && <Divider />}
        </>
      )}
      <QueryList
        query={query}
        rows={shown}
        keyOf={({ id }) => id}
        waitingText={`Loading ${kind.plural}...`}
        failedTitle={`Failed to load ${kind.plural}`}
        retryLabel="Retry"
        empty={{
          iconName: kind.icon,
          title: `No ${kind.plural} ${search ? 'found' : 'available'}`,
          subtitle: search ? 'Try adjusting your search criteria' : allAssigned,
        }}
        renderRow={(row) => (
          <CheckRow
            {...kind.lookOf(row)}
            isChecked={selected.has(row.id)}
            isSelected={selected.has(row.id)}
            onPress={() => toggle(row.id)}
          />
        )}
      />
    </>
  )
  const button = (
    <Button
      label={isAssigning ? 'Assigning...' : `Assign ${selected.size} ${kind.onButton}`}
      disabled={selected.size === 0 && kind.noneSelected}
      onPress={confirm}
    />
  )

  return isRoute ? (
    <Screen title={title} onClose={onClose}>
      {body}
      <Footer>{button}</Footer>
    </Screen>
  ) : (
    <CenteredModalSheet visible title={title} footer={button} onClose={onClose}>
      {body}
    </CenteredModalSheet>
  )
}

function matching<Candidate>(rows: readonly Candidate[], search: string, { textsOf }: Kind<Candidate>) {
  if (!search.trim()) return rows
  const wanted = search.toLowerCase()
  return rows.filter((row) => textsOf(row).some((text) => text?.toLowerCase().includes(wanted)))
}

/** What is ticked stays so while a search hides it. */
function useSelection(shown: readonly { id: string }[]) {
  const [selected, setSelected] = useState<ReadonlySet<string>>(new Set())
  const isAllSelected = selected.size === shown.length
  return {
    selected,
    isAllSelected,
    toggleAll: () => setSelected(new Set(isAllSelected ? [] : shown.map(({ id }) => id))),
    toggle: (id: string) =>
      setSelected((previous) => {
        const next = new Set(previous)
        if (!next.delete(id)) next.add(id)
        return next
      }),
  }
}
