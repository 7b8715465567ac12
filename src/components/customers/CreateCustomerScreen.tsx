import { useLocalSearchParams } from 'expo-router'
import { useState } from 'react'
import { useForm } from 'react-hook-form'

import { EmptyState } from '@/components/ui/EmptyState'
import { FormSheet } from '@/components/ui/form/FormSheet'
import type { EditOf } from '@/components/ui/form/useFormFlow'
import { LoadFailed, Waiting } from '@/components/ui/list/QueryView'
import { Screen } from '@/components/ui/screen/Screen'
import { ScreenHeader } from '@/components/ui/screen/ScreenHeader'
import { useCustomer } from '@/hooks/queries/useCustomers'
import { useCreateCustomer, useUpdateCustomer } from '@/hooks/queries/useCustomerWrites'
import { handleBack } from '@/services/domain/app-functions'
import type { Customer } from '@/services/domain/customer-service/records'
import { showAlert } from '@/services/platform/device/alert'
import { randomUUID } from '@/services/platform/device/random'

import { ActivitySection } from './form/ActivitySection'
import { type CustomerFormValues, toCustomerFields, toCustomerForm } from './form/customer-form'
import { FullFields } from './form/FullFields'
import { ImportButton } from './form/ImportButton'
import { useCustomerRights } from './useCustomerRights'
import { useFailureAlert } from './useFailureAlert'

interface CreateCustomerScreenProps {
  visible?: boolean
  presentation?: 'modal' | 'embedded'
  /** In place of the route's `customerId`. */
  customerIdOverride?: string
  onClose?: () => void
  /** Called with the saved fields, before the form closes. */
  onSaved?: (saved: Partial<Customer>) => void
}

/** Creates a customer or, with an id, edits one. */
export function CreateCustomerScreen({
  visible = true,
  presentation,
  customerIdOverride,
  onClose = handleBack,
  onSaved,
}: CreateCustomerScreenProps) {
  const params = useLocalSearchParams<{ customerId?: string }>()
  const id = customerIdOverride ?? params.customerId
  const frame = { isEmbedded: presentation === 'embedded', onClose, onSaved }
  if (!visible) return null
  if (!id) return <CustomerForm {...frame} title="New customer" />
  return (
    <EditCustomer key={id} id={id} {...frame} title={frame.isEmbedded ? 'Edit customer' : 'Edit Customer'} />
  )
}

interface FrameProps extends Pick<CreateCustomerScreenProps, 'onSaved'> {
  title: string
  isEmbedded: boolean
  onClose: () => void
}

/** There is no form before the customer is read: it would save its empty fields over the stored ones. */
function EditCustomer({ id, ...frame }: FrameProps & { id: string }) {
  const { data: customer, isPending, isError, error, refetch } = useCustomer(id)
  useFailureAlert(isError && !customer, 'Failed to load customer data')
  if (customer) return <CustomerForm {...frame} customer={customer} />

  const content = (
    <>
      <ScreenHeader title={frame.title} onClose={frame.onClose} />
      {isPending ? (
        <Waiting text="Loading customer data..." />
      ) : isError ? (
        <LoadFailed title="Failed to load customer data" error={error} onRetry={refetch} />
      ) : (
        <EmptyState iconName="person-outline" title="Customer not found" />
      )}
    </>
  )
  return frame.isEmbedded ? content : <Screen>{content}</Screen>
}

function CustomerForm({
  customer,
  title,
  isEmbedded,
  onClose,
  onSaved,
}: FrameProps & { customer?: Customer }) {
  const [id] = useState(customer?.id ?? randomUUID)
  const form = useForm({ defaultValues: toCustomerForm(customer), reValidateMode: 'onSubmit' })
  const { mayCreate, mayEdit } = useCustomerRights()
  const create = useCreateCustomer()
  const update = useUpdateCustomer(id)

  async function save(values: CustomerFormValues, edit: EditOf<CustomerFormValues>) {
    if (!(customer ? mayEdit() : mayCreate())) return false
    const fields = toCustomerFields(values)
    await (customer ? update.mutateAsync(edit(toCustomerFields)) : create.mutateAsync({ ...fields, id }))
    showAlert('Success', customer ? 'Customer updated successfully' : 'Customer created successfully')
    onSaved?.({ ...fields, id })
  }

  const saveLabel = customer ? 'Update customer' : 'Create customer'
  return (
    <FormSheet
      form={form}
      frame={isEmbedded ? 'panel' : 'screen'}
      title={title}
      saveLabel={create.isPending || update.isPending ? 'Saving...' : saveLabel}
      onSave={save}
      onClose={onClose}
    >
      <ImportButton />
      <FullFields control={form.control} />
      {customer && <ActivitySection customerId={id} />}
    </FormSheet>
  )
}
