import { router, useLocalSearchParams } from 'expo-router'

import { ConfirmationDialog } from '@/components/ui/ConfirmationDialog'
import { Waiting } from '@/components/ui/list/QueryView'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { useUpdateCategory } from '@/hooks/queries/useCategoryWrites'
import type { Category } from '@/types/catalog'

import { movePicker, ParentCategorySelectionModal } from './ParentCategorySelectionModal'
import { useCategoryName } from './shared/useCategoryName'

const toItemsTab = () => router.replace('/(auth)/(tabs)/items')

type PickerParams = Partial<
  Record<'currentCategoryId' | 'selectedParentId' | 'returnTo' | 'categoryName', string>
>

/** The picker as a route. The forms show it in place instead, which keeps their entries. */
export function ParentCategorySelection() {
  const {
    currentCategoryId,
    selectedParentId,
    returnTo,
    categoryName = '',
  } = useLocalSearchParams<PickerParams>()
  const categoryId = currentCategoryId || 'new'
  const isMove = returnTo === 'move'
  const form = returnTo === 'edit' ? '/(auth)/(modals)/edit-category' : '/(auth)/(modals)/create-category'

  function handOver(parent: Category | null) {
    const { id = '', name = '' } = parent ?? {}
    if (!isMove) {
      return router.replace({
        pathname: form,
        params: { categoryId, selectedParentId: id, selectedParentName: name },
      })
    }
    router.replace({
      pathname: '/(auth)/(modals)/move-category-confirmation',
      params: { categoryId, categoryName, newParentId: id, newParentName: name },
    })
  }

  return (
    <ParentCategorySelectionModal
      visible
      {...(isMove && movePicker(categoryName || 'this category'))}
      currentCategoryId={categoryId}
      selectedParentId={selectedParentId}
      onSelect={handOver}
      onSelected={() => undefined}
      onClose={isMove ? toItemsTab : () => router.replace({ pathname: form, params: { categoryId } })}
    />
  )
}

type MoveParams = Partial<Record<'categoryId' | 'categoryName' | 'newParentId' | 'newParentName', string>>

export function MoveCategoryConfirmation() {
  const { categoryId = '', categoryName, newParentId, newParentName } = useLocalSearchParams<MoveParams>()
  const may = usePermissionGuard('inventory')
  const update = useUpdateCategory()
  // The move is saved by id, so the name comes from the id too, and not from the address.
  const name = useCategoryName(categoryId) ?? (categoryName || 'this category')
  const parentName = useCategoryName(newParentId) ?? (newParentName || 'another category')

  function move() {
    if (!may('update')) return
    const edit = { loaded: {}, changed: { parent_id: newParentId || null } }
    update.mutate({ id: categoryId, edit }, { onSettled: toItemsTab })
  }

  if (!update.isIdle) return <Waiting />
  return (
    <ConfirmationDialog
      visible
      title="Move category"
      description={`Are you sure you want to move ${name} to ${newParentId ? parentName : 'the top level'}?`}
      confirmText="Move"
      onConfirm={move}
      onCancel={toItemsTab}
    />
  )
}
