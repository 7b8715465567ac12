import { useState } from 'react'

import { ModifierGroupFormModal } from '@/components/modifiers/ModifierGroupFormModal'
import { Button } from '@/components/ui/Button'
import { IconButton } from '@/components/ui/IconButton'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import type { ModifierGroup } from '@/types/modifier'

import { ModifierGroupSelectionModal } from '../../ModifierGroupSelectionModal'

function describeGroup({ options, max_selection, is_required }: ModifierGroup): string {
  const count = options?.length ?? 0
  const limit = max_selection === 1 ? 'pick one' : max_selection ? `pick up to ${max_selection}` : 'pick any'
  return `${count} ${count === 1 ? 'option' : 'options'} · ${limit}${is_required ? ' · required' : ''}`
}

interface ModifiersSectionProps {
  /** Undefined until the item's own are read: a choice made before would replace them. */
  groups: ModifierGroup[] | undefined
  onChange: (groups: ModifierGroup[]) => void
}

export function ModifiersSection({ groups, onChange }: ModifiersSectionProps) {
  const [sheet, setSheet] = useState<'drawer' | 'creation' | null>(null)
  const chosen = groups ?? []

  function toggle(group: ModifierGroup) {
    const others = chosen.filter(({ id }) => id !== group.id)
    onChange(others.length < chosen.length ? others : [...chosen, group])
  }

  return (
    <Section title="Modifiers">
      {chosen.length > 0 && (
        <Section rows>
          {chosen.map((group) => (
            <SettingRow
              key={group.id}
              title={group.name}
              subtitle={describeGroup(group)}
              actions={
                <IconButton
                  bare
                  icon="close-circle-outline"
                  tone="danger"
                  label={`Remove ${group.name}`}
                  onPress={() => toggle(group)}
                />
              }
            />
          ))}
        </Section>
      )}
      <Button
        compact
        variant="secondary"
        icon="add"
        label="Add modifier group"
        loading={!groups}
        onPress={() => setSheet('drawer')}
      />
      <ModifierGroupSelectionModal
        visible={sheet === 'drawer'}
        selectedGroupIds={chosen.map(({ id }) => id)}
        onToggle={toggle}
        onCreateNew={() => setSheet('creation')}
        onClose={() => setSheet(null)}
      />
      {sheet === 'creation' && <ModifierGroupFormModal onClose={() => setSheet('drawer')} />}
    </Section>
  )
}
