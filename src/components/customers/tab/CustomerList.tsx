import { Avatar } from '@/components/ui/Avatar'
import { IconButton } from '@/components/ui/IconButton'
import { QueryList } from '@/components/ui/list/QueryList'
import { OfflineIndicator } from '@/components/ui/OfflineIndicator'
import { ScreenHeader } from '@/components/ui/screen/ScreenHeader'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import type { useCustomerDirectory } from '@/hooks/queries/useCustomerDirectory'
import { handleBack } from '@/services/domain/app-functions'
import type { Customer } from '@/services/domain/customer-service/records'
import { showAlert } from '@/services/platform/device/alert'

import { getCustomerFullName, getCustomerInitials, searchedOnly } from '../customer-texts'

interface CustomerListProps {
  directory: ReturnType<typeof useCustomerDirectory>
  online: boolean
  selectedId?: string
  onSelect: (customer: Customer) => void
  /** Left out while a form is open. */
  onCreate?: () => unknown
}

const EMPTY = {
  iconName: 'people-outline',
  title: 'No Customers Yet',
  subtitle: 'Create your first customer to start building your customer database.',
} as const

const NO_MATCH = {
  iconName: 'people-outline',
  title: 'No Customers Found',
  subtitle: 'No customers match your search criteria. Try adjusting your search or create a new customer.',
} as const

const tellOffline = () =>
  showAlert('No Internet Connection', 'Please check your connection and try again', [{ text: 'OK' }])

export function CustomerList({ directory, online, selectedId, onSelect, onCreate }: CustomerListProps) {
  const { query, rows, search, changeSearch } = directory
  const isTablet = useIsTablet()
  return (
    <>
      <ScreenHeader
        title="Customers"
        onBack={handleBack}
        actions={
          onCreate && <IconButton icon="add" tone="primary" label="Create Customer" onPress={onCreate} />
        }
      />
      <QueryList
        query={online ? query : { ...query, refetch: tellOffline }}
        rows={rows}
        keyOf={({ id }) => id}
        search={{
          placeholder: 'Search customers',
          value: search,
          onChange: changeSearch,
          noMatch: { ...NO_MATCH, subtitle: searchedOnly(online) ?? NO_MATCH.subtitle },
        }}
        empty={EMPTY}
        renderRow={(customer) => (
          <SettingRow
            leading={<Avatar square name={customer.first_name} initials={getCustomerInitials(customer)} />}
            title={getCustomerFullName(customer)}
            subtitle={customer.phone_number || customer.email || 'No contact info'}
            isSelected={isTablet && customer.id === selectedId}
            trailing={isTablet ? false : undefined}
            onPress={() => onSelect(customer)}
          />
        )}
      />
      {!online && (
        <OfflineIndicator
          customMessage="You're offline. Some customer data and actions are unavailable."
          onPress={tellOffline}
        />
      )}
    </>
  )
}
