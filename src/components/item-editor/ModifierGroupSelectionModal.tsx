import { Button } from '@/components/ui/Button'
import { CheckRow } from '@/components/ui/form/CheckRow'
import { Column } from '@/components/ui/layout'
import { QueryList } from '@/components/ui/list/QueryList'
import { SideDrawer } from '@/components/ui/screen/SideDrawer'
import { useModifierGroups } from '@/hooks/queries/useModifiers'
import type { ModifierGroup } from '@/types/modifier'

interface ModifierGroupSelectionModalProps {
  visible: boolean
  onClose: () => void
  selectedGroupIds: readonly string[]
  onToggle: (group: ModifierGroup) => void
  onCreateNew: () => void
}

function describeGroup({ options, max_selection, is_required }: ModifierGroup): string {
  const count = options?.length ?? 0
  const limit = max_selection === 1 ? 'pick 1' : max_selection ? `up to ${max_selection}` : 'pick any'
  return [`${count} ${count === 1 ? 'option' : 'options'}`, limit, is_required && 'required']
    .filter(Boolean)
    .join(' · ')
}

/** It holds no choice of its own: the item's form keeps the groups, and saves them. */
export function ModifierGroupSelectionModal({
  visible,
  onClose,
  selectedGroupIds,
  onToggle,
  onCreateNew,
}: ModifierGroupSelectionModalProps) {
  const groups = useModifierGroups({ enabled: visible })
  if (!visible) return null

  return (
    <SideDrawer
      title="Modifier Groups"
      subtitle="Choose groups for this item"
      onClose={onClose}
      footer={<Button label="Done" onPress={onClose} />}
    >
      <QueryList
        query={groups}
        keyOf={({ id }) => id}
        header={
          <Column padding="lg">
            <Button variant="secondary" icon="add" label="Create New Group" onPress={onCreateNew} />
          </Column>
        }
        empty={{
          iconName: 'options-outline',
          title: 'No modifier groups',
          subtitle: 'Create a group like Extras or Milk options to attach it here.',
        }}
        renderRow={(group) => {
          const isChosen = selectedGroupIds.includes(group.id)
          return (
            <CheckRow
              title={group.name}
              subtitle={describeGroup(group)}
              isChecked={isChosen}
              isSelected={isChosen}
              onPress={() => onToggle(group)}
            />
          )
        }}
      />
    </SideDrawer>
  )
}
