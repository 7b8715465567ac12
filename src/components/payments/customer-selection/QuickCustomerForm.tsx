import { Button } from '@/components/ui/Button'
import { TextField } from '@/components/ui/form/TextField'
import { Row } from '@/components/ui/layout'
import { Page } from '@/components/ui/screen/Screen'
import { listCustomer } from '@/hooks/queries/useCustomers'
import { useCreateCustomer } from '@/hooks/queries/useCustomerWrites'
import { useIsOnline } from '@/hooks/useIsOnline'
import { showAlert } from '@/services/platform/device/alert'
import { randomUUID } from '@/services/platform/device/random'
import type { CartCustomer } from '@/types/cart'

/** Has its id from the start: if an answer is lost and Save pressed again, there is still one customer. */
export const aBlankCustomer = () => ({
  id: randomUUID() as string,
  first_name: '',
  last_name: '',
  phone_number: '',
  email: '',
})

export type CustomerDraft = ReturnType<typeof aBlankCustomer>

function findObjection({ first_name, last_name, phone_number, email }: CustomerDraft): string | null {
  if (!first_name.trim() || !last_name.trim()) return 'First and last name are required'
  if (phone_number && !/^\+?\d{10,15}$/.test(phone_number)) return 'Please enter a valid phone number'
  if (email && !/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email)) return 'Please enter a valid email address'
  return null
}

interface QuickCustomerFormProps {
  draft: CustomerDraft
  /** Null closes the form. */
  onChange: (draft: CustomerDraft | null) => void
  onCreated: (customer: CartCustomer) => void
}

export function QuickCustomerForm({ draft, onChange, onCreated }: QuickCustomerFormProps) {
  const create = useCreateCustomer(useIsOnline(), 'Failed to add customer')
  const bind = (name: keyof CustomerDraft) => ({
    value: draft[name],
    onChangeText: (text: string) => onChange({ ...draft, [name]: text }),
  })

  async function handleAddCustomer() {
    const objection = findObjection(draft)
    if (objection) return showAlert('Error', objection)
    const contact = { phone_number: draft.phone_number || null, email: draft.email || null }
    const unsubscribed = { subscribe_to_marketing: false, appointment_notifications: 'none' }
    // The write tells of its own failure.
    const customer = await create.mutateAsync({ ...draft, ...contact, ...unsubscribed }).catch(() => null)
    if (!customer) return
    listCustomer(customer)
    onChange(null)
    onCreated(customer)
  }

  return (
    <Page>
      <TextField required label="First Name" placeholder="Enter first name" {...bind('first_name')} />
      <TextField required label="Last Name" placeholder="Enter last name" {...bind('last_name')} />
      <TextField
        label="Phone Number"
        placeholder="Enter phone number"
        keyboardType="phone-pad"
        {...bind('phone_number')}
      />
      <TextField
        label="Email"
        placeholder="Enter email address"
        keyboardType="email-address"
        autoCapitalize="none"
        {...bind('email')}
      />
      <Row>
        <Button
          fill
          variant="secondary"
          label="Cancel"
          disabled={create.isPending}
          onPress={() => onChange(null)}
        />
        <Button fill label="Save" onPress={handleAddCustomer} />
      </Row>
    </Page>
  )
}
