import { useState } from 'react'

import { Avatar } from '@/components/ui/Avatar'
import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { EmptyState } from '@/components/ui/EmptyState'
import { CheckRow } from '@/components/ui/form/CheckRow'
import { Label } from '@/components/ui/Label'
import { Column } from '@/components/ui/layout'
import { QueryList } from '@/components/ui/list/QueryList'
import { Waiting } from '@/components/ui/list/QueryView'
import { Tile } from '@/components/ui/Tile'
import { BRAND_ACCENT } from '@/constants/Colors'
import { usePreloadedCategories } from '@/hooks/queries/usePreloadedCatalog'
import type { Category } from '@/types/catalog'

interface PickerProps {
  title?: string
  description?: string
  confirmText?: string
  /** What choosing "None" does. */
  noneText?: string
  /** Never offered. */
  currentCategoryId?: string
  excludeSubcategories?: boolean
  /** Null for "None". */
  onSelect: (category: Category | null) => void
  onClose: () => void
  /** After a choice, in place of `onClose`. */
  onSelected?: () => void
}

/** Turns the picker into that of "Move to". */
export const movePicker = (name: string) => ({
  title: 'Move to',
  description: `Select a new parent category for ${name}.`,
  confirmText: 'Move',
  excludeSubcategories: true,
})

/** One of the top-level categories, or none. */
export function ParentCategorySelectionModal({
  visible,
  selectedParentId,
  ...picker
}: PickerProps & { visible: boolean; selectedParentId?: string | null }) {
  const preselectedId = selectedParentId || null
  // The tapped row stays chosen when the sheet is closed, but not when another one is preselected.
  const [tap, setTap] = useState({ preselectedId, id: preselectedId })
  if (!visible) return null
  return (
    <Picker
      {...picker}
      chosenId={tap.preselectedId === preselectedId ? tap.id : preselectedId}
      onTap={(id) => setTap({ preselectedId, id })}
    />
  )
}

function Picker({
  title = 'Parent category',
  description = 'Select a parent category to nest this category underneath it.',
  confirmText = 'Done',
  noneText = 'Make a top-level category',
  currentCategoryId,
  excludeSubcategories,
  chosenId,
  onTap,
  onSelect,
  onClose,
  onSelected = onClose,
}: PickerProps & { chosenId: string | null; onTap: (id: string | null) => void }) {
  const categories = usePreloadedCategories()
  const sheet = { visible: true, size: 'compact', tabletHeight: 560, title, onClose } as const

  if (categories.isLoading) {
    return (
      <CenteredModalSheet {...sheet}>
        <Waiting text="Loading categories..." />
      </CenteredModalSheet>
    )
  }
  if (categories.isError && categories.data.length === 0) {
    return (
      <CenteredModalSheet {...sheet} footer={<Button variant="secondary" label="Close" onPress={onClose} />}>
        <EmptyState iconName="alert-circle-outline" title="Failed to load categories" />
      </CenteredModalSheet>
    )
  }

  const options = categories.data.filter(
    ({ id, parent_id }) =>
      id !== currentCategoryId && !(excludeSubcategories && parent_id === currentCategoryId),
  )
  function confirm() {
    const chosen = chosenId === null ? null : options.find(({ id }) => id === chosenId)
    // A stored parent that is not in the list, such as a subcategory, stays until a row is tapped.
    if (chosen === undefined) return onClose()
    onSelect(chosen)
    onSelected()
  }
  return (
    <CenteredModalSheet {...sheet} footer={<Button label={confirmText} onPress={confirm} />}>
      <QueryList
        rows={[null, ...options]}
        keyOf={(option) => option?.id ?? 'none'}
        empty={{ title }}
        header={
          <Column padding="lg">
            <Label tone="muted">{description}</Label>
          </Column>
        }
        renderRow={(option) => (
          <CheckRow
            {...lookOf(option, noneText)}
            role="radio"
            isChecked={chosenId === (option?.id ?? null)}
            onPress={() => onTap(option?.id ?? null)}
          />
        )}
      />
    </CenteredModalSheet>
  )
}

const lookOf = (option: Category | null, noneText: string) =>
  option
    ? {
        title: option.name,
        subtitle: `${option.subcategories?.length ?? 0} subcategories`,
        leading: <Tile of={{ name: option.name, tile_color: option.tile_color || BRAND_ACCENT }} />,
      }
    : {
        title: 'None',
        subtitle: noneText,
        leading: <Avatar square name="None" icon="ban-outline" />,
      }
