import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { PressField } from '@/components/ui/form/Field'
import { Label } from '@/components/ui/Label'
import { Column } from '@/components/ui/layout'
import { PickerSheet } from '@/components/ui/list/PickerSheet'
import type { QueryState } from '@/components/ui/list/QueryView'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import type { Vendor } from '@/types/expense'

import { CreateVendorModal } from '../vendor/CreateVendorModal'
import { EditVendorModal } from '../vendor/EditVendorModal'
import { VendorAvatar } from '../vendor/VendorAvatar'

interface VendorFieldProps {
  vendors: QueryState<Vendor[]>
  vendor?: Vendor
  onPick: (id: string) => void
  isBillNew: boolean
}

export function VendorField({ vendors, vendor, onPick, isBillNew }: VendorFieldProps) {
  const may = usePermissionGuard('pos')
  const [open, setOpen] = useState<'picker' | 'new' | 'edit' | null>(null)
  const close = () => setOpen(null)
  const lacksAccount = isBillNew && vendor && !vendor.bank_account_number

  return (
    <Column gap="xs">
      <PressField
        label="Vendor"
        placeholder="Vendor"
        required
        icon="search"
        leading={vendor && <VendorAvatar name={vendor.name} size={32} />}
        text={vendor?.name}
        hint={vendor?.email ?? undefined}
        onPress={() => setOpen('picker')}
      />
      {lacksAccount && (
        <Label kind="caption" tone="muted">
          Vendor does not have a bank account added.
        </Label>
      )}
      {vendor && (
        <Button
          compact
          variant="text"
          label={lacksAccount ? 'Add vendor account details' : 'Edit vendor'}
          onPress={() => may('update') && setOpen('edit')}
        />
      )}
      {open === 'picker' && (
        <PickerSheet
          title="Select vendor"
          searchPlaceholder="Search"
          query={vendors}
          choices={vendors.data?.map(({ id, name }) => ({ value: id, label: name }))}
          empty={{ title: 'No vendors found' }}
          header={
            <Button
              variant="text"
              icon="add"
              label="Add a new vendor"
              onPress={() => may('create') && setOpen('new')}
            />
          }
          value={vendor?.id}
          onPick={onPick}
          onClose={close}
        />
      )}
      {open === 'new' && <CreateVendorModal presentation="modal" onClose={close} />}
      {open === 'edit' && vendor && <EditVendorModal presentation="modal" vendor={vendor} onClose={close} />}
    </Column>
  )
}
