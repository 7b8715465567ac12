import { useState } from 'react'
import { ScrollView, StyleSheet, type TextInputProps } from 'react-native'

import { AnimatedInput } from '@/components/ui/AnimatedInput'
import { FloatingModal } from '@/components/ui/FloatingModal'
import { ThemedText } from '@/components/ui/ThemedText'
import { usePalette } from '@/hooks/theme/usePalette'
import { createCustomer } from '@/services/domain/customer-service'
import { showAlert } from '@/services/platform/device/alert'
import { appEvents } from '@/services/platform/events'
import { isOnlineState, useNetwork } from '@/services/platform/network-handler'
import type { CartCustomer } from '@/types/cart'

import { EMPTY_FORM, problemsOf, type CustomerForm } from './customer-form'

interface NewCustomerProps {
  onClose: () => void
  onCustomerCreated?: (customer: CartCustomer) => void
}

/** The short form for a customer who stands at the register. */
export function NewCustomerModal({ visible, ...form }: NewCustomerProps & { visible: boolean }) {
  return visible ? <NewCustomerForm {...form} /> : null
}

function NewCustomerForm({ onClose, onCustomerCreated }: NewCustomerProps) {
  const { error } = usePalette()
  const isOnline = isOnlineState(useNetwork())
  const [form, setForm] = useState(EMPTY_FORM)
  const [problems, setProblems] = useState<string[]>([])
  const [isSaving, setSaving] = useState(false)

  const save = async () => {
    const found = problemsOf(form)
    setProblems(found)
    if (found.length > 0) return
    setSaving(true)
    try {
      const customer = await createCustomer(
        {
          first_name: form.firstName.trim(),
          last_name: form.lastName.trim(),
          phone_number: form.phone.trim() || null,
          email: form.email.trim() || null,
        },
        isOnline,
      )
      if (!customer) throw new Error('The customer could not be stored on this device')
      appEvents.emit('CUSTOMER_CREATED', customer)
      onCustomerCreated?.(customer)
      onClose()
    } catch (failure) {
      console.error('Error saving customer:', failure)
      showAlert('Error', 'Failed to save customer data')
      setSaving(false)
    }
  }

  const field = (name: keyof CustomerForm, placeholder: string, more?: TextInputProps) => (
    <AnimatedInput
      placeholder={placeholder}
      value={form[name]}
      onChangeText={(text) => setForm((held) => ({ ...held, [name]: text }))}
      borderRadius={12}
      {...more}
    />
  )

  return (
    <FloatingModal
      visible
      title="New Customer"
      onClose={onClose}
      onConfirm={save}
      confirmText={isSaving ? 'Saving...' : 'Save'}
      confirmDisabled={isSaving}
    >
      <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.form}>
        {field('firstName', 'First Name', { autoFocus: true })}
        {field('lastName', 'Last Name')}
        {field('phone', 'Phone Number', { keyboardType: 'phone-pad' })}
        {field('email', 'Email Address', { keyboardType: 'email-address', autoCapitalize: 'none' })}
        {problems.map((problem) => (
          <ThemedText key={problem} accessibilityRole="alert" style={[styles.problem, { color: error }]}>
            {problem}
          </ThemedText>
        ))}
      </ScrollView>
    </FloatingModal>
  )
}

const styles = StyleSheet.create({ form: { padding: 16 }, problem: { fontSize: 14, lineHeight: 20 } })
