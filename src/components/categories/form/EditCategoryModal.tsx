/*
 * Edits a stored category by sending just the fields that differ from the values the form opened
 * with. The form calls `save`, which either refuses an unchanged form or runs the update, and a
 * result of false keeps the form open.
 */
import { useState } from 'react'

import { useUpdateCategory } from '@/hooks/queries/useCategoryWrites'
import { showAlert } from '@/services/platform/device/alert'
import type { Category } from '@/types/catalog'
import { changesBetween } from '@/utils/changes'

import { alertFailure, type CategoryValues, valuesOf } from './category-form'
import { CategoryForm } from './CategoryForm'

const NO_CHANGES = 'No changes detected'

/** Mounted only while it is open. */
export function EditCategoryModal({ category, onClose }: { category: Category; onClose: () => void }) {
  // A refetch while the form is open is no change by the user.
  const [initial] = useState(() => valuesOf(category))
  // Shown under the name field, and cleared by typing there or by the next save that has changes.
  const [error, setError] = useState<string>()
  const update = useUpdateCategory()

  async function save(values: CategoryValues) {
    const edit = changesBetween(initial, values)
    if (Object.keys(edit.changed).length === 0) {
      setError(NO_CHANGES)
      showAlert('Validation Error', NO_CHANGES)
      return false
    }
    setError(undefined)
    // The rejection is turned into an alert and false, so the form stays open with the typed
    // values.
    return update.mutateAsync({ id: category.id, edit }).catch((failure) => alertFailure('update', failure))
  }

  return (
    <CategoryForm
      isFull
      stored={category}
      initial={initial}
      error={error}
      onNameChange={() => setError(undefined)}
      onSave={save}
      onClose={onClose}
    />
  )
}
