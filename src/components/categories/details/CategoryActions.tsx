/*
 * Turns taps on the "more" button into edits, additions, moves and deletions of one category. The
 * button opens a menu, a menu entry checks the inventory right and sets the step, and the step
 * decides which dialog is on screen. Moves are saved here through the update mutation, while a
 * deletion is handed to the parent component as an `ItemsFate`. Rights are checked when a step
 * opens, and again before a move or deletion is sent on.
 */
import { useState } from 'react'

import { type Action, ActionModal } from '@/components/ui/ActionModal'
import { IconButton } from '@/components/ui/IconButton'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { useUpdateCategory } from '@/hooks/queries/useCategoryWrites'
import { usePalette } from '@/hooks/theme/usePalette'
import type { ItemsFate } from '@/services/domain/pos-service/category-removal'
import type { Category } from '@/types/catalog'

import { AddCategoryModal } from '../AddCategoryModal'
import { EditCategoryModal } from '../form/EditCategoryModal'
import { movePicker, ParentCategorySelectionModal } from '../ParentCategorySelectionModal'
import { CategoryDeleteConfirmationModal } from './CategoryDeleteConfirmationModal'

/** The right that each asks for. */
const STEPS = { edit: 'update', add: 'create', move: 'update', delete: 'delete' } as const
type Step = keyof typeof STEPS

interface CategoryActionsProps {
  category: Category
  noun: 'category' | 'subcategory'
  /** Active items only. */
  itemCount: number
  disabled: boolean
  onDelete: (fate: ItemsFate) => void
}

/** The "more" button, and all that it leads to. */
export function CategoryActions({ category, noun, itemCount, disabled, onDelete }: CategoryActionsProps) {
  const { danger } = usePalette()
  const may = usePermissionGuard('inventory')
  const update = useUpdateCategory()
  const [isMenuOpen, setMenuOpen] = useState(false)
  // One value instead of a flag for each dialog, so two steps can't be open at once. Null means
  // that none is.
  const [step, setStep] = useState<Step | null>(null)
  const end = () => setStep(null)

  const entry = (id: Step, title: string, icon: Action['icon'], color?: string): Action => ({
    id,
    title,
    icon,
    color,
    // A refused right leaves the step as it was, so no dialog opens.
    onPress: () => may(STEPS[id]) && setStep(id),
  })
  // A subcategory gets three entries, without the one that creates a child, so this menu adds no
  // third level.
  const actions = [
    entry('edit', `Edit ${noun}`, 'pencil-outline'),
    ...(noun === 'category' ? [entry('add', 'Create subcategory', 'add')] : []),
    entry('move', 'Move to', 'arrow-redo-outline'),
    entry('delete', `Delete ${noun}`, 'trash-outline', danger),
  ]

  function move(parent: Category | null) {
    // Both halves name the same field: the parent as displayed and the parent as picked. Picking
    // none gives null, which makes the category top-level.
    const edit = {
      loaded: { parent_id: category.parent_id },
      changed: { parent_id: parent?.id ?? null },
    }
    if (may('update')) update.mutate({ id: category.id, edit })
  }

  function remove(fate: ItemsFate) {
    end()
    // Transferring and deactivating also write to the items, so they need the update right besides
    // the delete right. `{ kind: 'deactivate', shown: 3 }` asks for both, `{ kind: 'none' }` just
    // for delete. The dialog is closed before either check, so a refusal closes it too.
    const editsItems = fate.kind === 'transfer' || fate.kind === 'deactivate'
    if (may('delete') && (!editsItems || may('update'))) onDelete(fate)
  }

  return (
    <>
      <IconButton
        bare
        icon="ellipsis-horizontal"
        label="More"
        disabled={disabled}
        onPress={() => setMenuOpen(true)}
      />
      <ActionModal
        visible={isMenuOpen}
        title={category.name}
        actions={actions}
        onClose={() => setMenuOpen(false)}
      />
      {step === 'edit' && <EditCategoryModal category={category} onClose={end} />}
      <AddCategoryModal visible={step === 'add'} parent={category} onClose={end} />
      <ParentCategorySelectionModal
        {...movePicker(category.name)}
        visible={step === 'move'}
        currentCategoryId={category.id}
        selectedParentId={category.parent_id}
        onSelect={move}
        onClose={end}
      />
      {step === 'delete' && (
        <CategoryDeleteConfirmationModal
          category={category}
          itemCount={itemCount}
          onConfirmDelete={() =>
            remove(itemCount > 0 ? { kind: 'delete', shown: itemCount } : { kind: 'none' })
          }
          onTransferItems={(target) => remove({ kind: 'transfer', targetId: target?.id ?? null })}
          onSoftDeleteItems={() => remove({ kind: 'deactivate', shown: itemCount })}
          onClose={end}
        />
      )}
    </>
  )
}
