/*
 * Lists the modifier groups and hosts the form and the delete confirmation that change them.
 * Creating, editing and deleting first ask the permission guard, and a dialog's state is set only
 * when the guard agrees. Which groups are expanded is kept here by id and handed down, so it does
 * not depend on a row staying mounted.
 */
import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { ConfirmationDialog } from '@/components/ui/ConfirmationDialog'
import { toggled } from '@/components/ui/form/choice'
import { QueryList } from '@/components/ui/list/QueryList'
import { Screen } from '@/components/ui/screen/Screen'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { useModifierGroups } from '@/hooks/queries/useModifiers'
import { useDeleteModifierGroup } from '@/hooks/queries/useModifierWrites'
import { handleBack } from '@/services/domain/app-functions'
import type { ModifierGroup } from '@/types/modifier'

import { ModifierGroupFormModal } from './ModifierGroupFormModal'
import { ModifierGroupRow, TableHead } from './ModifierGroupRow'

export function ModifiersManagement() {
  const groups = useModifierGroups()
  const deleteGroup = useDeleteModifierGroup()
  const may = usePermissionGuard('inventory')
  // Null means closed, an empty object opens the form for a new group, and an object with a group
  // opens it for editing. A missing group is therefore not a sign that the form is closed.
  const [form, setForm] = useState<{ group?: ModifierGroup } | null>(null)
  // Holds the whole group, as the dialog shows its name and the deletion needs its id.
  const [doomed, setDoomed] = useState<ModifierGroup | null>(null)
  const [expandedIds, setExpandedIds] = useState<string[]>([])
  const openCreate = () => may('create') && setForm({})

  // The heading is held back until there is at least one group, so the empty state does not stand
  // under column titles.
  return (
    <Screen
      title="Add-Ons & Modifiers"
      onBack={handleBack}
      actions={<Button compact icon="add" label="New Group" onPress={openCreate} />}
    >
      <QueryList
        query={groups}
        keyOf={({ id }) => id}
        header={groups.data?.length ? <TableHead /> : null}
        empty={{
          iconName: 'options-outline',
          title: 'No modifiers yet',
          subtitle:
            'Create reusable groups like Extras or Milk options, then attach them to items so staff can customize an order.',
          actionLabel: 'Create modifier group',
          onAction: openCreate,
        }}
        renderRow={(group) => (
          <ModifierGroupRow
            group={group}
            isExpanded={expandedIds.includes(group.id)}
            onToggle={() => setExpandedIds((ids) => toggled(ids, group.id))}
            onEdit={() => may('update') && setForm({ group })}
            onDelete={() => may('delete') && setDoomed(group)}
          />
        )}
      />
      {form && <ModifierGroupFormModal group={form.group} onClose={() => setForm(null)} />}
      {doomed && (
        <ConfirmationDialog
          visible
          title="Delete modifier group"
          description="This group will be removed and detached from any items using it."
          highlightedText={doomed.name}
          confirmText="Delete"
          confirmButtonStyle="destructive"
          onCancel={() => setDoomed(null)}
          onConfirm={() => {
            // The dialog closes without waiting for the deletion. The id can still be read on the
            // next line, because this closure keeps the group of the render it was made in.
            setDoomed(null)
            deleteGroup.mutate(doomed.id)
          }}
        />
      )}
    </Screen>
  )
}
