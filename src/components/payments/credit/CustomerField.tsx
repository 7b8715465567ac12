import { useState } from 'react'

import { getCustomerFullName } from '@/components/customers/customer-texts'
import { Avatar } from '@/components/ui/Avatar'
import { Field } from '@/components/ui/form/Field'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import type { CartCustomer } from '@/types/cart'

import { CustomerSelectionModal } from '../CustomerSelectionModal'

interface CustomerFieldProps {
  customer: CartCustomer | null
  onChange: (customer: CartCustomer) => void
}

/** Who owes the balance. */
export function CustomerField({ customer, onChange }: CustomerFieldProps) {
  const [isPicking, setPicking] = useState(false)
  const open = () => setPicking(true)
  return (
    <>
      <Field required label="Customer" hint="Customer is required to track the credit sale balance">
        <Section rows>
          {customer ? (
            <SettingRow
              leading={<Avatar name={customer.first_name?.trim().split(' ')[0] || '?'} />}
              title={getCustomerFullName(customer)}
              subtitle={customer.phone_number || customer.email || 'No contact'}
              onPress={open}
            />
          ) : (
            <SettingRow icon="person-add-outline" tone="primary" title="Select Customer" onPress={open} />
          )}
        </Section>
      </Field>
      <CustomerSelectionModal
        visible={isPicking}
        onClose={() => setPicking(false)}
        onSelectCustomer={(picked) => {
          setPicking(false)
          onChange(picked)
        }}
      />
    </>
  )
}
