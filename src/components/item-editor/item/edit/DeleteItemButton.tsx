import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { confirm } from '@/components/ui/confirm'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { useDeleteItem } from '@/hooks/queries/useItemWrites'
import { usePalette } from '@/hooks/theme/usePalette'
import { useIsShown } from '@/hooks/useIsShown'
import { useTimeout } from '@/hooks/useTimeout'
import { showAlert } from '@/services/platform/device/alert'
import { reasonOf } from '@/utils/errors'

const ARMED_MS = 5000

const QUESTION = {
  title: 'Confirm Deletion',
  message: 'Are you sure you want to delete this item? This action cannot be undone.',
  confirmText: 'Delete',
  isDestructive: true,
}

interface DeleteItemButtonProps {
  itemId: string
  /** As a route it asks before it deletes, in a sheet it wants a second press. */
  isRoute: boolean
  isSaving: boolean
  onDeleted: () => void
}

export function DeleteItemButton({ itemId, isRoute, isSaving, onDeleted }: DeleteItemButtonProps) {
  const may = usePermissionGuard('inventory')
  const deletion = useDeleteItem()
  const { danger } = usePalette()
  const isShown = useIsShown()
  const [isArmed, setArmed] = useState(false)
  useTimeout(() => setArmed(false), isArmed ? ARMED_MS : null)

  async function handleDeleteItem() {
    setArmed(false)
    if (isRoute && !(await confirm(QUESTION))) return
    try {
      await deletion.mutateAsync(itemId)
    } catch (error) {
      if (isRoute) showAlert('Error', `Failed to delete item: ${reasonOf(error)}`)
      return
    }
    if (isRoute) showAlert('Success', 'Item deleted successfully.')
    if (isShown()) onDeleted()
  }

  function press() {
    if (!may('delete', "You don't have permission to delete items.")) return
    return isRoute || isArmed ? handleDeleteItem() : setArmed(true)
  }

  return (
    <Button
      variant={isArmed ? 'primary' : 'danger'}
      bgColor={isArmed ? danger : undefined}
      label={isArmed ? 'Confirm delete' : 'Delete Item'}
      disabled={isSaving}
      onPress={press}
    />
  )
}
