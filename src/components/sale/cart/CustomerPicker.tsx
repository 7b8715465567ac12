import { useState } from 'react'

import { contactLine, getCustomerFullName, searchedOnly } from '@/components/customers/customer-texts'
import { useFailureAlert } from '@/components/customers/useFailureAlert'
import { Avatar } from '@/components/ui/Avatar'
import { IconButton } from '@/components/ui/IconButton'
import { Column } from '@/components/ui/layout'
import { QueryList } from '@/components/ui/list/QueryList'
import { Waiting } from '@/components/ui/list/QueryView'
import { ScreenHeader } from '@/components/ui/screen/ScreenHeader'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { useCustomers, useCustomerSearch } from '@/hooks/queries/useCustomers'
import { useIsOnline } from '@/hooks/useIsOnline'
import type { CartCustomer } from '@/types/cart'

interface CustomerPickerProps {
  onBack: () => void
  onAdd: () => void
  onPick: (customer: CartCustomer) => void
}

/** Names the customer of the sale. */
export function CustomerPicker({ onBack, onAdd, onPick }: CustomerPickerProps) {
  const query = useCustomers()
  const { data: customers = [], isFetchedAfterMount, isError } = query
  const [search, setSearch] = useState('')
  const isOnline = useIsOnline()
  const found = useCustomerSearch(query, search, isOnline)
  // The failure of an earlier reading is told already.
  useFailureAlert(isFetchedAfterMount && isError, 'Failed to fetch customers. Please try again.')

  return (
    <Column fill gap={0}>
      <ScreenHeader
        title="Customers"
        onBack={onBack}
        actions={<IconButton icon="add" label="Add customer" onPress={onAdd} />}
      />
      {customers.length === 0 && !isFetchedAfterMount ? (
        <Waiting text="Loading customers..." />
      ) : (
        <QueryList
          query={found.query}
          rows={found.rows}
          keyOf={({ id }) => id}
          search={{
            placeholder: 'Search customers',
            value: search,
            onChange: setSearch,
            noMatch: {
              iconName: 'people-outline',
              title: `No customers found matching "${search}"`,
              subtitle: searchedOnly(isOnline),
            },
          }}
          empty={{
            iconName: 'people-outline',
            title: 'No customers found',
            actionLabel: 'Create your first customer',
            onAction: onAdd,
          }}
          renderRow={(customer) => (
            <SettingRow
              leading={<Avatar name={getCustomerFullName(customer)} />}
              title={getCustomerFullName(customer)}
              subtitle={contactLine(customer)}
              trailing={false}
              onPress={() => onPick(customer)}
            />
          )}
        />
      )}
    </Column>
  )
}
