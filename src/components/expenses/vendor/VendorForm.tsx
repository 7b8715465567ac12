/*
 * Holds the form that creating and editing a vendor share, and a collapsible section that callers
 * can use as well. Stored nulls become empty text on the way in, and blank text becomes null on
 * the way out. On a save the caller is handed both the complete fields and an edit made through
 * the same conversion, and picks the one it needs. The typed values live in the form state here,
 * so they outlast a refused save and a collapsed section.
 */
import { useState, type ReactNode } from 'react'
import { useForm, useWatch } from 'react-hook-form'

import { FormField } from '@/components/ui/form/FormField'
import { FormSheet } from '@/components/ui/form/FormSheet'
import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { Column } from '@/components/ui/layout'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import type { Vendor } from '@/types/expense'
import type { Edit } from '@/utils/changes'

export interface VendorModalProps {
  /** Also after a save or a deletion. */
  onClose: () => void
  /** Over the screen, or filling the panel that it is placed in. */
  presentation?: 'modal' | 'embedded'
}

/**
 * Without a vendor, each field starts as an empty string. What the form does not hold, such as
 * default_category, is left out here and in toFields, so a save does not touch it.
 */
const toForm = (vendor?: Vendor) => ({
  name: vendor?.name ?? '',
  email: vendor?.email ?? '',
  phone: vendor?.phone ?? '',
  address: vendor?.address ?? '',
  accountName: vendor?.bank_account_name ?? '',
  accountNumber: vendor?.bank_account_number ?? '',
  bank: vendor?.bank_name ?? '',
})

/** Trimmed; what is blank is null, which clears a stored value. */
const toFields = (form: ReturnType<typeof toForm>) => ({
  name: form.name.trim(),
  email: form.email.trim() || null,
  phone: form.phone.trim() || null,
  address: form.address.trim() || null,
  bank_account_name: form.accountName.trim() || null,
  bank_account_number: form.accountNumber.trim() || null,
  bank_name: form.bank.trim() || null,
})

/**
 * Derived from toFields, so a field added there reaches the type of onSave by itself. The name is
 * plain text, while the others may be null.
 */
type VendorFields = ReturnType<typeof toFields>

interface VendorFormProps extends VendorModalProps {
  title: string
  /**
   * Left out when creating. Its absence also brings up the notes on how new bank accounts are
   * verified.
   */
  vendor?: Vendor
  isSaving: boolean
  /**
   * Must return the promise of the write and let it reject: a refusal then keeps the form open
   * with what was typed, whereas a swallowed error would pass for a save.
   */
  onSave: (fields: VendorFields, edit: Edit<VendorFields>) => Promise<unknown>
  /** Below the fields. */
  children?: ReactNode
}

export function VendorForm({
  title,
  vendor,
  presentation,
  isSaving,
  onSave,
  onClose,
  children,
}: VendorFormProps) {
  // The defaults are taken at mount, and a changed vendor does not reset the fields. A caller that
  // can swap vendors has to key this component by vendor.
  const form = useForm({ defaultValues: toForm(vendor) })
  const { control } = form
  // Trimmed as in toFields, so a name of three spaces counts as missing instead of being stored
  // empty.
  const hasName = Boolean(useWatch({ control, name: 'name' }).trim())

  return (
    <FormSheet
      form={form}
      title={title}
      frame={presentation === 'embedded' ? 'panel' : 'sheet'}
      saveLabel={isSaving ? 'Saving...' : 'Save vendor'}
      cannotSave={!hasName && 'Enter vendor name'}
      onSave={(values, edit) => onSave(toFields(values), edit(toFields))}
      onClose={onClose}
    >
      <Section title="Vendor">
        <FormField
          control={control}
          name="name"
          label="Vendor name"
          placeholder="Enter vendor name"
          required
        />
      </Section>
      <Section title="Contact information">
        <FormField
          control={control}
          name="email"
          label="Email"
          placeholder="Email address used for payment notifications"
          hint="Email address used for payment notifications."
          keyboardType="email-address"
          autoCapitalize="none"
          autoCorrect={false}
        />
      </Section>
      <OptionalSection
        title="Address and phone number (optional)"
        startsOpen={Boolean(vendor?.phone || vendor?.address)}
      >
        <FormField
          control={control}
          name="phone"
          label="Phone number"
          placeholder="Enter phone number"
          keyboardType="phone-pad"
        />
        <FormField control={control} name="address" label="Address" placeholder="Enter address" multiline />
      </OptionalSection>
      <OptionalSection
        title="Vendor bank account details (optional)"
        startsOpen={Boolean(vendor?.bank_account_name || vendor?.bank_account_number)}
      >
        {!vendor && (
          <>
            <Label tone="muted">
              New vendor accounts are verified in 2-3 working days. Transfers can only take place after
              verification.
            </Label>
            <Label tone="muted">
              Once a vendor is saved you can request payment information from them directly.
            </Label>
          </>
        )}
        <FormField
          control={control}
          name="accountName"
          label="Account name"
          placeholder="Enter account name"
          autoCapitalize="words"
        />
        <FormField
          control={control}
          name="accountNumber"
          label="Account number"
          placeholder="Enter account number"
          autoCapitalize="characters"
          autoCorrect={false}
        />
        <FormField
          control={control}
          name="bank"
          label="Bank"
          placeholder="Enter bank"
          autoCapitalize="words"
        />
      </OptionalSection>
      {children}
    </FormSheet>
  )
}

interface OptionalSectionProps {
  title: string
  startsOpen?: boolean
  children: ReactNode
}

/**
 * Collapsing unmounts the children. Text typed into form fields inside is kept all the same, as
 * react-hook-form holds on to the values of unmounted fields by default.
 */
export function OptionalSection({ title, startsOpen = false, children }: OptionalSectionProps) {
  // Read at the first render only. Typing in the fields or a later change of the prop neither
  // opens nor closes the section; after that, just the title row does.
  const [isOpen, setOpen] = useState(startsOpen)
  return (
    <Section rows>
      <SettingRow
        title={title}
        aria-expanded={isOpen}
        trailing={<Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={18} tone="muted" />}
        onPress={() => setOpen(!isOpen)}
      />
      {isOpen && <Column padding="lg">{children}</Column>}
    </Section>
  )
}
