/*
 * Asks how a category should be deleted and reports the answer through callbacks, without deleting
 * anything itself. A category without items gets a plain confirmation. One with items gets three
 * choices: transfer them, deactivate them or delete them too. The transfer takes a second step, a
 * category picker inside the same dialog, and reports once a target has been picked.
 */
import { useState } from 'react'
import { ScrollView } from 'react-native'

import { Button } from '@/components/ui/Button'
import { ConfirmationDialog } from '@/components/ui/ConfirmationDialog'
import { DialogCard } from '@/components/ui/DialogCard'
import { Column } from '@/components/ui/layout'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import type { Category } from '@/types/catalog'
import { counted } from '@/utils/counted'

import { ParentCategorySelectionModal } from '../ParentCategorySelectionModal'

interface DeletionProps {
  category: Pick<Category, 'id' | 'name'>
  /**
   * Chooses between the two dialogs and is quoted in the text of the second one.
   */
  itemCount: number
  /** The plain deletion, and "Permanently delete all". */
  onConfirmDelete: () => void
  /**
   * Null is a valid answer: the items are then left without a category.
   */
  onTransferItems: (target: Category | null) => void
  onSoftDeleteItems: () => void
  onClose: () => void
}

/** Only asks. Mounted only while it is open. */
export function CategoryDeleteConfirmationModal(props: DeletionProps) {
  const { category, itemCount, onConfirmDelete, onClose } = props
  // The choices live in a component of their own because they hold state, and a hook may not
  // follow a conditional return.
  if (itemCount > 0) return <ItemChoices {...props} />
  return (
    <ConfirmationDialog
      visible
      closesAtTap
      icon={{ name: 'trash-outline', tone: 'danger' }}
      title="Delete category"
      description={`Are you sure you want to delete the category "${category.name}"?\n\nThis action can't be undone.`}
      confirmText="Delete"
      confirmButtonStyle="destructive"
      onConfirm={onConfirmDelete}
      onCancel={onClose}
    />
  )
}

/**
 * The words that depend on the number of items, kept in pairs so that each sentence stays
 * grammatical. The keys must be the same in both objects, since one of them is destructured below.
 */
const ONE = { these: 'this item', all: 'the item', its: 'its item' }
const MANY = { these: 'these items', all: 'all items', its: 'all its items' }

function ItemChoices(props: DeletionProps) {
  const { category, itemCount, onConfirmDelete, onTransferItems, onSoftDeleteItems, onClose } = props
  // Tapping "Transfer items" just opens the picker, so backing out of it returns to the three
  // choices with nothing reported. The other two rows report at the first tap.
  const [isPicking, setPicking] = useState(false)
  // With one item the subtitle reads "Permanently delete the category and its item", with five
  // "Permanently delete the category and all its items". Zero can't occur here, as the caller has
  // already handled it.
  const { these, all, its } = itemCount === 1 ? ONE : MANY
  const items = counted(itemCount, 'item')
  return (
    <DialogCard
      visible
      closesAtTap
      icon={{ name: 'warning-outline', tone: 'warning' }}
      title="Category contains items"
      description={`The category "${category.name}" contains ${items}.\n\nWhat would you like to do with ${these}?`}
      onBack={onClose}
    >
      <ScrollView keyboardShouldPersistTaps="handled">
        <Column>
          <Section rows>
            <SettingRow
              icon="swap-horizontal"
              title="Transfer items"
              subtitle={`Move ${all} to another category before deleting`}
              onPress={() => setPicking(true)}
            />
            <SettingRow
              icon="eye-off-outline"
              tone="warning"
              title="Deactivate items and delete category"
              subtitle={`Hide ${all} from sales but keep in records`}
              trailing={false}
              onPress={onSoftDeleteItems}
            />
            <SettingRow
              icon="trash-outline"
              tone="danger"
              title="Permanently delete all"
              subtitle={`Permanently delete the category and ${its}`}
              trailing={false}
              onPress={onConfirmDelete}
            />
          </Section>
          <Button compact variant="secondary" label="Cancel" onPress={onClose} />
        </Column>
      </ScrollView>
      <ParentCategorySelectionModal
        visible={isPicking}
        title="Transfer items to"
        description={`Select a category to transfer ${items} before deleting "${category.name}".`}
        confirmText="Transfer"
        noneText={`Leave ${all} without a category`}
        currentCategoryId={category.id}
        excludeSubcategories
        onSelect={onTransferItems}
        onClose={() => setPicking(false)}
      />
    </DialogCard>
  )
}
