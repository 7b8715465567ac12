/*
 * Shows bills or vendors as a list, with the details or a form of the chosen one beside it on a
 * tablet and in its place on a phone. `tab` says which of the two lists is meant and `view` what
 * the detail side holds, while the selection and the bill filter live in the expense store.
 * Choosing a row or tab goes through `select`, and `openForm` keeps a copy of the selection before
 * a form replaces the details. Both lists are read again whenever the screen is online and in
 * front.
 */
import { useEffect, useEffectEvent, useState } from 'react'

import { EmptyState } from '@/components/ui/EmptyState'
import { leaveForm } from '@/components/ui/form/OpenForm'
import { Segments } from '@/components/ui/form/Segments'
import { IconButton } from '@/components/ui/IconButton'
import { Column } from '@/components/ui/layout'
import { QueryList } from '@/components/ui/list/QueryList'
import { Notice } from '@/components/ui/Notice'
import { MasterDetail } from '@/components/ui/screen/MasterDetail'
import { Screen } from '@/components/ui/screen/Screen'
import { ScreenHeader } from '@/components/ui/screen/ScreenHeader'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { useExpenses, useVendors } from '@/hooks/queries/useExpenses'
import { useIsInFront } from '@/hooks/useIsInFront'
import { handleBack } from '@/services/domain/app-functions'
import { useNetwork } from '@/services/platform/network-handler'
import { isReachableState } from '@/services/platform/online'
import { useExpenseStore } from '@/store/useExpenseStore'
import type { Expense, Vendor } from '@/types/expense'

import { BillDetails } from './bill/BillDetails'
import { CreateExpenseModal, EditExpenseModal } from './bill/BillForm'
import { BillList } from './bill/BillList'
import { listVendors } from './bill/bills'
import { CreateVendorModal } from './vendor/CreateVendorModal'
import { EditVendorModal } from './vendor/EditVendorModal'
import { VendorAvatar } from './vendor/VendorAvatar'
import { VendorDetails } from './vendor/VendorDetails'

/**
 * `as const` keeps the values literal, so `Tab` is derived from this list. The code below tests
 * for 'bill' in several places and treats any other value as vendors, so a third tab would need
 * those places changed too.
 */
const TABS = [
  { value: 'bill', label: 'Bills' },
  { value: 'vendor', label: 'Vendors' },
] as const

const NO_VENDORS = { iconName: 'people-outline', title: 'No vendors found' } as const

const OFFLINE = "You're offline. Expenses and vendors require internet connection."

type Tab = (typeof TABS)[number]['value']

export function ExpenseScreen() {
  const isOnline = isReachableState(useNetwork())
  const isTablet = useIsTablet()
  const may = usePermissionGuard('pos')
  const { expenseFilter, selectedExpense, selectedVendor, setSelectedExpense, setSelectedVendor } =
    useExpenseStore()
  const bills = useExpenses(expenseFilter)
  const vendors = useVendors()
  const [tab, setTab] = useState<Tab>('bill')
  const [text, setText] = useState('')
  // 'create', 'edit' and 'pay' hold entries of the user, while 'list' and 'details' can be left
  // freely. The selection is kept apart from this: going back to 'list' does not clear it.
  const [view, setView] = useState<'list' | 'details' | 'pay' | 'create' | 'edit'>('list')
  // The bill or vendor of the open form. If a colleague pays or deletes it, the list no longer has it.
  const [opened, setOpened] = useState<{ bill: Expense | null; vendor: Vendor | null } | null>(null)

  // Nothing else reads the lists again when the tab is opened again or the network is back.
  const isInFront = useIsInFront()
  // An effect event sees the latest queries without being a dependency. Were they dependencies,
  // every new query result could start the effect again. `cancelRefetch: false` joins a fetch that
  // is already running instead of restarting it.
  const readAgain = useEffectEvent(() => {
    void bills.refetch({ cancelRefetch: false })
    void vendors.refetch({ cancelRefetch: false })
  })
  useEffect(() => {
    if (isOnline && isInFront) readAgain()
  }, [isOnline, isInFront])

  // An open form stays when the network goes: its entries are saved nowhere else.
  const holdsForm = view !== 'list' && view !== 'details'
  const offline = <EmptyState iconName="cloud-offline-outline" title="You're offline" subtitle={OFFLINE} />
  // Stands below all hooks, because React needs the same hooks in the same order on each render,
  // online or not.
  if (!isOnline && !holdsForm) {
    return (
      <Screen title="Pay bills" onBack={handleBack}>
        {offline}
      </Screen>
    )
  }

  // At most one of `bill` and `vendor` is given, and both are null when the tab changes, which
  // leads back to the list. All the changes sit inside the callback, so as long as `leaveForm`
  // does not run it, tab, selection and view stay as they are.
  const select = (bill: Expense | null, vendor: Vendor | null, shownTab = tab) =>
    leaveForm(() => {
      setTab(shownTab)
      setSelectedExpense(bill)
      setSelectedVendor(vendor)
      setView(bill || vendor ? 'details' : 'list')
    })
  // The checks run in this order: with the create form already open the press does nothing, then
  // the permission is checked, and only then is an open form left.
  const add = () => view !== 'create' && may('create') && leaveForm(() => setView('create'))
  const showList = () => setView('list')
  const showDetails = () => setView('details')
  // The copy is taken while the selection is still there. `detail` falls back on it when a refetch
  // empties the selection.
  function openForm(form: 'edit' | 'pay') {
    setOpened({ bill: selectedExpense, vendor: selectedVendor })
    setView(form)
  }
  const edit = () => may('update') && openForm('edit')
  // Both lists share this text, and it outlasts a change of tab.
  const search = { value: text, onChange: setText }

  function detail() {
    const inForm = holdsForm ? opened : null
    // The selection comes first, so a form gets the refreshed bill as long as there is one. The
    // copy counts only while a form is open: if a bill under the Outstanding filter is paid off by
    // a colleague, its form stays, but plain details close.
    const bill = tab === 'bill' && (selectedExpense ?? inForm?.bill)
    const vendor = tab === 'vendor' && (selectedVendor ?? inForm?.vendor)
    // Comes before the other cases because `add` leaves the selection in place, and a selected
    // bill would otherwise show instead of the new form.
    if (view === 'create') {
      return tab === 'bill' ? (
        <CreateExpenseModal onClose={showList} />
      ) : (
        <CreateVendorModal presentation="embedded" onClose={showList} />
      )
    }
    // The key gives another bill a fresh form, while a refetch of the same bill keeps the id and
    // with it the entries.
    if (view === 'edit' && bill)
      return <EditExpenseModal key={bill.id} expense={bill} onClose={showDetails} />
    if (view === 'edit' && vendor)
      return <EditVendorModal presentation="embedded" vendor={vendor} onClose={showDetails} />
    // On a tablet the details of a selected bill stay visible in the 'list' view. On a phone that
    // view has to yield nothing here, so that the list can show.
    if (!(bill || vendor) || (view === 'list' && !isTablet)) return null
    // Paying has no branch of its own above: `BillDetails` stays mounted under the same key and is
    // told by `isPaying` to take the payment.
    return (
      <>
        {!isTablet && <ScreenHeader title={bill ? 'Bill details' : 'Vendor details'} onBack={showList} />}
        {bill && (
          <BillDetails
            key={bill.id}
            bill={bill}
            list={bills}
            onEdit={edit}
            isPaying={view === 'pay'}
            onPay={(isPaying) => (isPaying ? openForm('pay') : showDetails())}
          />
        )}
        {vendor && <VendorDetails vendor={vendor} onEdit={edit} />}
      </>
    )
  }

  const list = (
    <>
      <ScreenHeader
        title="Expenses"
        onBack={handleBack}
        actions={<IconButton icon="add" label={`Add ${tab}`} onPress={add} />}
      />
      <Column padding="sm">
        <Segments<Tab> choices={TABS} value={tab} onChange={(chosen) => select(null, null, chosen)} />
      </Column>
      {tab === 'bill' ? (
        <BillList query={bills} search={search} onSelect={(bill) => select(bill, null)} />
      ) : (
        <QueryList
          query={vendors}
          rows={listVendors(vendors.data, text)}
          keyOf={({ id }) => id}
          search={{ ...search, noMatch: NO_VENDORS }}
          empty={NO_VENDORS}
          renderRow={(vendor) => (
            <SettingRow
              leading={<VendorAvatar name={vendor.name} />}
              title={vendor.name}
              subtitle={vendor.email}
              isSelected={vendor.id === selectedVendor?.id}
              trailing={isTablet ? false : undefined}
              onPress={() => select(null, vendor)}
            />
          )}
        />
      )}
    </>
  )

  // Offline, this point is reached only with a form open. A phone then has no list and shows the
  // notice above the form. A tablet shows the offline text where the list was.
  return (
    <Screen>
      {!isOnline && !isTablet && (
        <Column padding="sm">
          <Notice tone="warning" icon="cloud-offline-outline" text={OFFLINE} />
        </Column>
      )}
      <MasterDetail
        master={isOnline ? list : isTablet && offline}
        masterWidth={400}
        detail={detail()}
        onCloseDetail={showList}
        placeholder={
          <EmptyState
            iconName={tab === 'bill' ? 'receipt-outline' : 'people-outline'}
            title={`Select a ${tab}`}
            subtitle={`Choose a ${tab} from the list to view details`}
          />
        }
      />
    </Screen>
  )
}
