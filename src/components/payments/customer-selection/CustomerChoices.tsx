import { contactLine, getCustomerFullName, searchedOnly } from '@/components/customers/customer-texts'
import { useFailureAlert } from '@/components/customers/useFailureAlert'
import { Avatar } from '@/components/ui/Avatar'
import { QueryList } from '@/components/ui/list/QueryList'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { useCustomers, useCustomerSearch } from '@/hooks/queries/useCustomers'
import { useIsOnline } from '@/hooks/useIsOnline'
import type { CartCustomer } from '@/types/cart'

interface CustomerChoicesProps {
  search: string
  onSearch: (text: string) => void
  onAdd: () => void
  onPick: (customer: CartCustomer) => void
}

export function CustomerChoices({ search, onSearch, onAdd, onPick }: CustomerChoicesProps) {
  const query = useCustomers()
  const { data: customers = [], isFetchedAfterMount, isError } = query
  useFailureAlert(isFetchedAfterMount && isError, 'Failed to fetch customers')
  const listed = { ...query, isPending: customers.length === 0 && !isFetchedAfterMount }
  const isOnline = useIsOnline()
  const found = useCustomerSearch(listed, search, isOnline)
  return (
    <QueryList
      query={found.query}
      rows={found.rows}
      keyOf={({ id }) => id}
      search={{
        placeholder: 'Search customers...',
        value: search,
        onChange: onSearch,
        noMatch: {
          iconName: 'people-outline',
          title: 'No customers found matching your search',
          subtitle: searchedOnly(isOnline),
        },
      }}
      header={
        <SettingRow icon="person-add-outline" tone="primary" title="Add New Customer" onPress={onAdd} />
      }
      empty={{ iconName: 'people-outline', title: 'No customers found' }}
      renderRow={(customer) => (
        <SettingRow
          leading={<Avatar name={getCustomerFullName(customer)} />}
          title={getCustomerFullName(customer)}
          subtitle={contactLine(customer)}
          onPress={() => onPick(customer)}
        />
      )}
    />
  )
}
