/*
 * Shows a short customer form in a sheet and creates the customer on save. The form is mounted
 * only while `visible` is true, so each opening starts with fresh values and a fresh id. Typed
 * values go from `useForm` through `toCustomerFields` into the create mutation, and its result is
 * handed to the caller before the toast appears.
 */
import { useState } from 'react'
import { useForm } from 'react-hook-form'

import { FormField } from '@/components/ui/form/FormField'
import { FormSheet } from '@/components/ui/form/FormSheet'
import { Section } from '@/components/ui/screen/Section'
import { useCreateCustomer } from '@/hooks/queries/useCustomerWrites'
import { useIsOnline } from '@/hooks/useIsOnline'
import { showToast } from '@/services/domain/app-functions'
import { randomUUID } from '@/services/platform/device/random'
import type { CartCustomer } from '@/types/cart'

import { type CustomerFormValues, toCustomerFields, toCustomerForm } from './form/customer-form'
import { ContactFields, MarketingSwitch, TownFields } from './form/fields'
import { ImportButton } from './form/ImportButton'

interface NewCustomerProps {
  onClose: () => void
  onCustomerCreated?: (customer: CartCustomer) => void
  /** Called before the contact import opens, so that the caller can close a sheet that would cover it. */
  onLeave?: () => void
}

/** The short form for a customer at the register. Without a connection, the customer is saved on the device. */
export function NewCustomerModal({ visible, ...form }: NewCustomerProps & { visible: boolean }) {
  return visible ? <NewCustomerForm {...form} /> : null
}

function NewCustomerForm({ onClose, onCustomerCreated, onLeave }: NewCustomerProps) {
  // Drawn once per mounting and kept across renders, so a second press of Save after a failure
  // sends the same id as the first.
  const [id] = useState(randomUUID)
  // With this mode, a field that failed is checked again at the next submit and not at each
  // keystroke.
  const form = useForm({ defaultValues: toCustomerForm(), reValidateMode: 'onSubmit' })
  const { control } = form
  const create = useCreateCustomer(useIsOnline())

  async function save(values: CustomerFormValues) {
    // A rejected mutation leaves the function here, so neither the callback nor the toast follows
    // a failed save. The id is spread in last because `toCustomerFields` yields none.
    const customer = await create.mutateAsync({ ...toCustomerFields(values), id })
    onCustomerCreated?.(customer)
    showToast('Customer created successfully')
  }

  function leave() {
    onClose()
    onLeave?.()
  }

  return (
    <FormSheet
      form={form}
      title="New Customer"
      saveLabel={create.isPending ? 'Saving...' : 'Save'}
      hasChanges={false}
      onSave={save}
      onClose={onClose}
    >
      <ImportButton onLeave={leave} />
      <ContactFields control={control} isShort />
      <FormField control={control} name="company" placeholder="Company (optional)" />
      <MarketingSwitch control={control} />
      <Section title="Address (Optional)">
        <FormField control={control} name="addressLine1" placeholder="Address line 1" />
        <TownFields control={control} isShort />
      </Section>
    </FormSheet>
  )
}
