import { useState } from 'react'

import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import type { CartCustomer } from '@/types/cart'

import { CustomerChoices } from './customer-selection/CustomerChoices'
import { aBlankCustomer, type CustomerDraft, QuickCustomerForm } from './customer-selection/QuickCustomerForm'

interface CustomerSelectionModalProps {
  visible: boolean
  onClose: () => void
  /** The caller closes the sheet. */
  onSelectCustomer: (customer: CartCustomer) => void
}

/** Picks or adds the customer of a payment. What was typed stays while it is closed; its list is read at each showing. */
export function CustomerSelectionModal({ visible, onClose, onSelectCustomer }: CustomerSelectionModalProps) {
  const [search, setSearch] = useState('')
  const [draft, setDraft] = useState<CustomerDraft | null>(null)
  if (!visible) return null

  return (
    <CenteredModalSheet
      visible
      size="compact"
      tabletHeight={640}
      title={draft ? 'Add New Customer' : 'Select Customer'}
      onClose={onClose}
    >
      {draft ? (
        <QuickCustomerForm draft={draft} onChange={setDraft} onCreated={onSelectCustomer} />
      ) : (
        <CustomerChoices
          search={search}
          onSearch={setSearch}
          onAdd={() => setDraft(aBlankCustomer())}
          onPick={onSelectCustomer}
        />
      )}
    </CenteredModalSheet>
  )
}
