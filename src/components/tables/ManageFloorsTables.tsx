import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { ConfirmationDialog } from '@/components/ui/ConfirmationDialog'
import { toggled } from '@/components/ui/form/choice'
import { IconButton } from '@/components/ui/IconButton'
import { QueryList } from '@/components/ui/list/QueryList'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { SPACE } from '@/constants/layout'
import { useDeleteFloor } from '@/hooks/queries/useFloors'
import { useDeleteTable } from '@/hooks/queries/useTables'
import type { Floor, Table } from '@/types/table'

import { FloorFormModal } from './FloorFormModal'
import { FloorSection } from './manage/FloorSection'
import { TableList } from './manage/TableList'
import { useFloorSections } from './manage/useFloorSections'
import { TableFormModal } from './TableFormModal'

const QUESTIONS = {
  floor: {
    title: 'Delete floor',
    description: 'This will remove the floor. Tables on it will become unassigned.',
  },
  table: { title: 'Delete table', description: 'This table will be removed from your floor plan.' },
}

type Form = { kind: 'floor'; floor?: Floor } | { kind: 'table'; table?: Table; defaultFloorId?: string }

export function ManageFloorsTables() {
  const query = useFloorSections()
  const deletes = { floor: useDeleteFloor(), table: useDeleteTable() }
  const may = usePermissionGuard('pos')
  const [collapsed, setCollapsed] = useState<string[]>([])
  const [form, setForm] = useState<Form | null>(null)
  const [doomed, setDoomed] = useState<{ kind: Form['kind']; record: Floor | Table } | null>(null)

  const create = (blank: Form) => may('create') && setForm(blank)
  const edit = (filled: Form) => may('update') && setForm(filled)
  const askToDelete = (kind: Form['kind'], record: Floor | Table) =>
    may('delete') && setDoomed({ kind, record })
  const createFloor = () => create({ kind: 'floor' })
  const closeForm = () => setForm(null)

  const actionsOf = (floor: Floor) => (
    <>
      <IconButton
        bare
        icon="add"
        label={`Add table to ${floor.name}`}
        onPress={() => create({ kind: 'table', defaultFloorId: floor.id })}
      />
      <IconButton
        bare
        icon="pencil-outline"
        label={`Edit ${floor.name}`}
        onPress={() => edit({ kind: 'floor', floor })}
      />
      <IconButton
        bare
        icon="trash-outline"
        tone="danger"
        label={`Delete ${floor.name}`}
        onPress={() => askToDelete('floor', floor)}
      />
    </>
  )

  return (
    <>
      <QueryList
        query={query}
        keyOf={({ id }) => id}
        look="cards"
        renderRow={(section) => (
          <FloorSection
            section={section}
            isExpanded={!collapsed.includes(section.id)}
            onToggle={() => setCollapsed(toggled(collapsed, section.id))}
            actions={section.floor && actionsOf(section.floor)}
          >
            <TableList
              tables={section.tables}
              onEdit={(table) => edit({ kind: 'table', table })}
              onDelete={(table) => askToDelete('table', table)}
            />
          </FloorSection>
        )}
        footer={
          query.data?.length ? (
            <Button
              variant="secondary"
              icon="add"
              label="Add new floor"
              onPress={createFloor}
              style={{ marginTop: SPACE.md }}
            />
          ) : null
        }
        empty={{
          iconName: 'business-outline',
          title: 'Set up your floor plan',
          subtitle: 'Start by creating a floor (like Main Hall or Terrace), then add tables to it.',
          actionLabel: 'Create floor',
          onAction: createFloor,
        }}
      />
      {form?.kind === 'floor' && <FloorFormModal floor={form.floor} onClose={closeForm} />}
      {form?.kind === 'table' && (
        <TableFormModal table={form.table} defaultFloorId={form.defaultFloorId} onClose={closeForm} />
      )}
      {doomed && (
        <ConfirmationDialog
          visible
          {...QUESTIONS[doomed.kind]}
          highlightedText={doomed.record.name}
          confirmText="Delete"
          confirmButtonStyle="destructive"
          onCancel={() => setDoomed(null)}
          onConfirm={() => {
            setDoomed(null)
            deletes[doomed.kind].mutate(doomed.record.id)
          }}
        />
      )}
    </>
  )
}
