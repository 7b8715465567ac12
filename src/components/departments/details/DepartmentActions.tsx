/*
 * Draws a button that opens a menu with editing and deletion, and mounts the dialog for whichever
 * was chosen. The open menu and the chosen action are separate states, so the menu can close while
 * its choice lives on. Permission is asked when an action is chosen, and once more when a deletion
 * is confirmed.
 */
import { useState } from 'react'

import { ActionModal } from '@/components/ui/ActionModal'
import { ConfirmationDialog } from '@/components/ui/ConfirmationDialog'
import { IconButton } from '@/components/ui/IconButton'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { useDeleteDepartment } from '@/hooks/queries/useDepartmentWrites'
import { usePalette } from '@/hooks/theme/usePalette'
import type { DepartmentDetails } from '@/services/domain/department-service'
import type { Department } from '@/types/catalog'

import { EditDepartmentModal } from '../form/EditDepartmentModal'
import { deletionQuestion } from './deletion-question'

interface DepartmentActionsProps {
  department: Department
  /** Missing until they have loaded. */
  details?: DepartmentDetails
  /**
   * Called only once the deletion has succeeded; after a failure the department stays on screen.
   */
  onDeleted: () => void
}

/** The "more" button, and all that it leads to. */
export function DepartmentActions({ department, details, onDeleted }: DepartmentActionsProps) {
  const { danger } = usePalette()
  const may = usePermissionGuard('inventory')
  const deletion = useDeleteDepartment()
  const [isMenuOpen, setMenuOpen] = useState(false)
  const [action, setAction] = useState<'update' | 'delete' | null>(null)
  // Returns a press handler instead of acting at once: begin('update') is passed to the menu, and
  // the dialog opens only if the guard agrees at the press.
  const begin = (wanted: 'update' | 'delete') => () => may(wanted) && setAction(wanted)
  const end = () => setAction(null)

  function confirmDeletion() {
    // The dialog goes first, and the deletion then runs without it. Until it settles, the "more"
    // button is disabled, so a second one can't be started from here.
    end()
    if (may('delete')) deletion.mutate(department.id, { onSuccess: onDeleted })
  }

  // The counts for the question come from the loaded details, else from the department's own
  // counts, else they are 0. Because ?? passes over only null and undefined, a loaded empty list
  // counts as 0 even where the row still says 3.
  return (
    <>
      <IconButton
        bare
        icon="ellipsis-horizontal"
        label="More"
        disabled={deletion.isPending}
        onPress={() => setMenuOpen(true)}
      />
      <ActionModal
        visible={isMenuOpen}
        title={department.name}
        actions={[
          { id: 'edit', title: 'Edit department', icon: 'pencil-outline', onPress: begin('update') },
          {
            id: 'delete',
            title: 'Delete department',
            icon: 'trash-outline',
            color: danger,
            onPress: begin('delete'),
          },
        ]}
        onClose={() => setMenuOpen(false)}
      />
      {action === 'update' && <EditDepartmentModal department={department} onClose={end} />}
      {action === 'delete' && (
        <ConfirmationDialog
          visible
          closesAtTap
          {...deletionQuestion(
            department.name,
            details?.items.length ?? department.itemCount ?? 0,
            details?.teamMembers.length ?? department.teamMemberCount ?? 0,
          )}
          confirmText="Delete"
          confirmButtonStyle="destructive"
          onConfirm={confirmDeletion}
          onCancel={end}
        />
      )}
    </>
  )
}
