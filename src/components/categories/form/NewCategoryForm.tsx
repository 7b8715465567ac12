/*
 * Creates a category from the shared form, optionally with a parent already chosen. On success it
 * reports the new category and shows an alert; on failure it returns false, which keeps the form
 * open.
 */
import { useState } from 'react'

import { useCreateCategory } from '@/hooks/queries/useCategoryWrites'
import { showAlert } from '@/services/platform/device/alert'
import { randomUUID } from '@/services/platform/device/random'
import type { Category } from '@/types/catalog'

import { alertFailure, type CategoryValues, valuesOf } from './category-form'
import { CategoryForm } from './CategoryForm'

export interface NewCategoryProps {
  /** Preselected. */
  parent?: Pick<Category, 'id' | 'name'>
  onCategoryCreated?: (category: Category) => void
  onClose: () => void
}

export function NewCategoryForm({
  parent,
  onCategoryCreated,
  ...form
}: NewCategoryProps & { isFull?: boolean }) {
  // Generated once per mounted form, so a second attempt after a failure sends the same id instead
  // of a new one.
  const [id] = useState(randomUUID)
  const creation = useCreateCategory({ isQuiet: true })

  const save = (values: CategoryValues) =>
    creation.mutateAsync({ id, ...values }).then(
      (category) => {
        // The caller gets the category before the alert is shown. The handler returns undefined,
        // not false, so the form isn't held open.
        onCategoryCreated?.(category)
        showAlert('Success', 'Category created successfully')
      },
      (error) => alertFailure('create', error),
    )

  return (
    <CategoryForm
      {...form}
      initial={valuesOf({ parent_id: parent?.id })}
      parentName={parent?.name}
      onSave={save}
    />
  )
}
