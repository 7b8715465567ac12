import { useState } from 'react'

import { leaveForm } from '@/components/ui/form/OpenForm'
import { Waiting } from '@/components/ui/list/QueryView'
import { MasterDetail } from '@/components/ui/screen/MasterDetail'
import { RowCount } from '@/components/ui/screen/RowCount'
import { Screen } from '@/components/ui/screen/Screen'
import { useCustomerDirectory } from '@/hooks/queries/useCustomerDirectory'
import { useIsInFront } from '@/hooks/useIsInFront'
import type { Customer } from '@/services/domain/customer-service/records'
import { useNetwork } from '@/services/platform/network-handler'
import { isReachableState } from '@/services/platform/online'

import { CreateCustomerScreen } from './CreateCustomerScreen'
import { CustomerDetail } from './tab/CustomerDetail'
import { CustomerList } from './tab/CustomerList'
import { useCustomerRights } from './useCustomerRights'
import { useFailureAlert } from './useFailureAlert'

export function CustomersScreen() {
  const online = isReachableState(useNetwork())
  const directory = useCustomerDirectory(online)
  const { query, rows, count } = directory
  const { mayCreate, mayEdit } = useCustomerRights()
  const [chosen, setChosen] = useState<Customer | null>(null)
  // Every tap on a row reads its activity again.
  const [taps, setTaps] = useState(0)
  const [form, setForm] = useState<'create' | 'edit' | null>(null)
  useFailureAlert(useIsInFront() && query.isError, 'Failed to load customers. Please try again.')

  const selected = rows.find(({ id }) => id === chosen?.id) ?? chosen
  const closeForm = () => setForm(null)
  const deselect = () => setChosen(null)

  function select(customer: Customer) {
    setChosen(customer)
    setTaps(taps + 1)
    closeForm()
  }

  function detail() {
    if (form === 'create') return <CreateCustomerScreen presentation="embedded" onClose={closeForm} />
    if (!selected) return null
    if (form === 'edit') {
      return (
        <CreateCustomerScreen
          presentation="embedded"
          customerIdOverride={selected.id}
          onSaved={(saved) => setChosen({ ...selected, ...saved })}
          onClose={closeForm}
        />
      )
    }
    if (rows.length === 0) return null
    return (
      <CustomerDetail
        key={taps}
        customer={selected}
        online={online}
        onEdit={() => mayEdit() && setForm('edit')}
        onBack={deselect}
      />
    )
  }

  return (
    <Screen>
      <MasterDetail
        master={
          <CustomerList
            directory={directory}
            online={online}
            selectedId={selected?.id}
            onSelect={(customer) => leaveForm(() => select(customer))}
            onCreate={form ? undefined : () => mayCreate() && setForm('create')}
          />
        }
        detail={detail()}
        placeholder={
          query.isPending ? (
            <Waiting text="Loading customers..." />
          ) : (
            count !== undefined && <RowCount count={count} one="Customer" many="Customers" />
          )
        }
        onCloseDetail={form ? closeForm : deselect}
      />
    </Screen>
  )
}
