/*
 * Chooses a member's role from a sheet, or has a new one made and chosen at once. Both ways end in
 * writing an id to `job_role_id`. The sheet offers only the roles that `canGiveRole` lets through.
 */
import { useState } from 'react'
import { type Control, useController } from 'react-hook-form'

import { Button } from '@/components/ui/Button'
import { PressField } from '@/components/ui/form/Field'
import { PickerSheet } from '@/components/ui/list/PickerSheet'
import type { QueryState } from '@/components/ui/list/QueryView'
import type { JobRole } from '@/types/team'

import { CustomRoleModal } from '../CustomRoleModal'
import { useTeamRights } from '../useTeamRights'
import type { MemberFormValues } from './values'

interface RoleFieldProps {
  control: Control<MemberFormValues>
  roles: QueryState<JobRole[]>
  /**
   * Comes from the caller, who does not filter the roles, so a present role is named even if the
   * operator could not give it.
   */
  roleName?: string
  isLocked: boolean
}

export function RoleField({ control, roles, roleName, isLocked }: RoleFieldProps) {
  const { field } = useController({ control, name: 'job_role_id' })
  const { canGiveRole, mayCreateRole } = useTeamRights()
  // One state for both steps: going on to the new role closes the list, and the two are not open
  // together.
  const [open, setOpen] = useState<'list' | 'new role' | null>(null)
  const close = () => setOpen(null)

  // The sheet is mounted only while it is open, the modal stays and follows `visible`. If
  // `mayCreateRole` refuses, the list remains open.
  return (
    <>
      <PressField
        label="Permission set"
        text={roleName}
        placeholder="Select role"
        hint="Permissions for each role are configured in the dashboard. This member inherits the access of the selected permission set."
        disabled={isLocked}
        onPress={() => setOpen('list')}
      />
      {open === 'list' && (
        <PickerSheet
          title="Permission set"
          query={roles}
          choices={roles.data?.filter(canGiveRole).map(({ id, name }) => ({ value: id, label: name }))}
          value={field.value}
          onPick={field.onChange}
          onClose={close}
          footer={
            <Button
              variant="secondary"
              icon="add"
              label="Create custom role"
              onPress={() => mayCreateRole() && setOpen('new role')}
            />
          }
        />
      )}
      <CustomRoleModal
        visible={open === 'new role'}
        onCreated={({ id }) => field.onChange(id)}
        onClose={close}
      />
    </>
  )
}
