/*
 * Shows the form for a new discount, either as a sheet over another screen or as a screen of its
 * own. The entries are turned into a record, given an id made on this side, and written only if
 * the guard allows it. Whether that worked goes back to the form sheet. The two frames differ in
 * placeholders, in the question about unsaved entries and in the alert after a save.
 */
import { useState } from 'react'
import { useForm, useWatch } from 'react-hook-form'

import { FormSheet } from '@/components/ui/form/FormSheet'
import { SelectField } from '@/components/ui/form/SelectField'
import { SwitchField } from '@/components/ui/form/SwitchRow'
import { Row } from '@/components/ui/layout'
import { Section } from '@/components/ui/screen/Section'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { useCreateDiscount } from '@/hooks/queries/useDiscountWrites'
import { showAlert } from '@/services/platform/device/alert'
import { randomUUID } from '@/services/platform/device/random'
import { useCurrencySymbol } from '@/store/useAppStore'

import {
  type DiscountFormValues,
  hasEntries,
  NEW_DISCOUNT,
  toDiscountRecord,
  UNSAVED_CHANGES,
} from './form/discount-form'
import { AfterTaxField, NameField, ValueField } from './form/fields'
import { succeeds } from './form/succeeds'

interface CreateDiscountModalProps {
  /** As a screen of its own, which is left without a question and confirms a save by an alert. */
  isRoute?: boolean
  onClose: () => void
}

/** Mounted only while it is open. */
export function CreateDiscountModal({ isRoute, onClose }: CreateDiscountModalProps) {
  const form = useForm({ defaultValues: NEW_DISCOUNT })
  const { control } = form
  // Watches the whole form, since any entry can count as an unsaved change.
  const values = useWatch({ control })
  // An empty symbol falls back to the dollar sign too, so the type's label never shows empty
  // brackets.
  const symbol = useCurrencySymbol() || '$'
  const may = usePermissionGuard('inventory')
  const create = useCreateDiscount()
  // Made once per mounting, so a second try after a failed save carries the same id and doesn't
  // make another discount.
  const [id] = useState(randomUUID)

  async function save(entered: DiscountFormValues) {
    // The id comes after the spread, so it would win over one in the converted entries.
    const record = { ...toDiscountRecord(entered), id }
    // The guard is asked first, and a refusal skips the rest, so no request is sent.
    const isSaved = may('create') && (await succeeds('create', create.mutateAsync(record)))
    // Only the route shows this alert; as a sheet the form adds no message of its own here.
    if (isSaved && isRoute) showAlert('Success', 'Discount created successfully')
    return isSaved
  }

  // Changing the type clears the amount, because a 20 typed as money would otherwise turn into 20
  // percent unnoticed. The type's rules also name amount as a dependent field, so that it is
  // validated again along with the type. As a route the form reports no unsaved changes, whatever
  // has been entered.
  return (
    <FormSheet
      form={form}
      frame={isRoute ? 'screen' : 'sheet'}
      title="Create discount"
      saveLabel={create.isPending ? 'Saving...' : 'Save'}
      hasChanges={!isRoute && hasEntries(values)}
      discard={UNSAVED_CHANGES}
      onSave={save}
      onClose={onClose}
    >
      <NameField
        control={control}
        placeholder={isRoute ? 'Discount name' : 'e.g. Employee Discount, Summer Sale'}
      />
      <Row>
        <SelectField
          fill
          control={control}
          name="type"
          label="Type"
          rules={{ deps: 'amount' }}
          choices={[
            { value: 'amount', label: `Amount (${symbol})`, detail: `${symbol} amount discount` },
            { value: 'percentage', label: 'Percentage (%)', detail: '% amount discount' },
          ]}
          onChange={() => form.setValue('amount', '')}
        />
        <ValueField
          control={control}
          placeholder={isRoute ? 'Amount' : '0.00'}
          invalid="Please enter a valid positive amount"
        />
      </Row>
      <Section rows title="Advanced settings">
        <SwitchField
          control={control}
          name="requires_passcode"
          title="Require passcode"
          subtitle="Require manager PIN approval when applying this discount at checkout."
        />
        <AfterTaxField control={control} />
      </Section>
    </FormSheet>
  )
}
