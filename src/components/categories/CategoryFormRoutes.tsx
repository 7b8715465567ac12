import { useLocalSearchParams } from 'expo-router'
import { useEffect, useState } from 'react'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { confirm } from '@/components/ui/confirm'
import { EmptyState } from '@/components/ui/EmptyState'
import { LoadFailed, Waiting } from '@/components/ui/list/QueryView'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { useCategory } from '@/hooks/queries/useCategories'
import { useDeleteCategory, useUpdateCategory } from '@/hooks/queries/useCategoryWrites'
import { useIsShown } from '@/hooks/useIsShown'
import { handleBack } from '@/services/domain/app-functions'
import { CategoryInUseError } from '@/services/domain/pos-service/category-changes'
import { showAlert } from '@/services/platform/device/alert'
import { appEvents } from '@/services/platform/events'
import type { Category } from '@/types/catalog'
import { changesBetween } from '@/utils/changes'

import { alertFailure, type CategoryValues, valuesOf } from './form/category-form'
import { CategoryForm } from './form/CategoryForm'
import { NewCategoryForm } from './form/NewCategoryForm'

/** `selectedParentId` is "" for no parent, and missing when nothing was chosen. */
type Params = { categoryId?: string; selectedParentId?: string; selectedParentName?: string }

export function CreateCategory() {
  const { selectedParentId: id, selectedParentName: name } = useLocalSearchParams<Params>()
  return <NewCategoryForm key={id} parent={id && name ? { id, name } : undefined} onClose={handleBack} />
}

export function EditCategory() {
  const { categoryId = '', selectedParentId } = useLocalSearchParams<Params>()
  return <EditRoute key={`${categoryId} ${selectedParentId}`} id={categoryId} parentId={selectedParentId} />
}

function EditRoute({ id, parentId }: { id: string; parentId?: string }) {
  // A copy: a deletion takes the category out of the cache before the backend has agreed.
  const [category, setCategory] = useState<Category>()
  const { data, isError, error, refetch } = useCategory(id, { enabled: !category })
  if (data && !category) setCategory(data)

  const hasFailed = isError && !category
  useEffect(() => {
    if (hasFailed) showAlert('Error', 'Failed to load category data. Please try again.')
  }, [hasFailed])

  if (category) return <EditForm category={category} parentId={parentId} />
  return (
    <CenteredModalSheet visible size="compact" fitsContent title="Edit category" onClose={handleBack}>
      {hasFailed && <LoadFailed error={error} onRetry={refetch} />}
      {!hasFailed && id !== '' && <Waiting text="Loading category..." />}
      {id === '' && <EmptyState iconName="help-circle-outline" title="Category not found" />}
    </CenteredModalSheet>
  )
}

const DELETION = {
  title: 'Confirm Deletion',
  message: 'Are you sure you want to delete this category? This action cannot be undone.',
  confirmText: 'Delete',
  isDestructive: true,
}

const HAS_ITEMS =
  'Cannot delete this category because it is associated with existing items. Please reassign or delete the items first.'

function announce(message: string) {
  appEvents.emit('CATEGORY_UPDATED')
  showAlert('Success', message)
}

function alertNotDeleted(error: unknown) {
  if (!(error instanceof CategoryInUseError)) alertFailure('delete', error)
  else showAlert('Deletion Failed', error.usedBy === 'items' ? HAS_ITEMS : error.message)
}

function EditForm({ category, parentId }: { category: Category; parentId?: string }) {
  const may = usePermissionGuard('inventory')
  const update = useUpdateCategory({ isQuiet: true })
  const deletion = useDeleteCategory({ isQuiet: true })
  const isShown = useIsShown()
  const stored = valuesOf(category)

  const save = async (values: CategoryValues) =>
    !deletion.isPending &&
    update.mutateAsync({ id: category.id, edit: changesBetween(stored, values) }).then(
      () => announce('Category updated successfully'),
      (error) => alertFailure('update', error),
    )

  async function remove() {
    if (!may('delete') || !(await confirm(DELETION))) return
    await deletion.mutateAsync(category.id).then(() => {
      announce('Category deleted successfully.')
      if (isShown()) handleBack()
    }, alertNotDeleted)
  }

  return (
    <CategoryForm
      stored={category}
      initial={parentId === undefined ? stored : { ...stored, parent_id: parentId || null }}
      onSave={save}
      onClose={handleBack}
    >
      <Button
        variant="danger"
        label="Delete Category"
        loading={deletion.isPending}
        disabled={update.isPending}
        onPress={remove}
      />
    </CategoryForm>
  )
}
