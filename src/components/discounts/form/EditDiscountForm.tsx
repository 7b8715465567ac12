/*
 * Lets the operator change or delete one discount that is already loaded. Saving turns the form's
 * edit into one that joins type and amount, checks the permission, sends the update and reports by
 * a boolean whether it succeeded. Deleting checks its own permission, asks for confirmation and
 * closes the form on success. A running delete blocks saving, and either write disables the delete
 * button. A change of type rechecks the amount, since 150 is valid as a sum but not as a
 * percentage.
 */
import { useForm } from 'react-hook-form'

import { Button } from '@/components/ui/Button'
import { confirm } from '@/components/ui/confirm'
import { FormSheet } from '@/components/ui/form/FormSheet'
import type { EditOf } from '@/components/ui/form/useFormFlow'
import { SelectField } from '@/components/ui/form/SelectField'
import { Label } from '@/components/ui/Label'
import { Row } from '@/components/ui/layout'
import { Section } from '@/components/ui/screen/Section'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { useDeleteDiscount, useUpdateDiscount } from '@/hooks/queries/useDiscountWrites'
import { isVariable } from '@/services/domain/discount-service/rules'
import { showAlert } from '@/services/platform/device/alert'
import { useCurrencySymbol } from '@/store/useAppStore'
import type { Discount } from '@/types/catalog'
import { convertEdit } from '@/utils/changes'

import { type DiscountFormValues, fromTerms, toDiscountForm, toTerms, UNSAVED_CHANGES } from './discount-form'
import { AfterTaxField, NameField, ValueField } from './fields'
import { succeeds } from './succeeds'

interface EditDiscountFormProps {
  discount: Discount
  isRoute?: boolean
  onClose: () => void
}

export function EditDiscountForm({ discount, isRoute, onClose }: EditDiscountFormProps) {
  // Default values are taken at the first render; a new `discount` prop would not refill the form.
  const form = useForm({ defaultValues: toDiscountForm(discount) })
  const { control } = form
  // The symbol is the label of a segment, which would be blank without a fallback.
  const symbol = useCurrencySymbol() || '$'
  const may = usePermissionGuard('inventory')
  const update = useUpdateDiscount()
  const remove = useDeleteDiscount()
  // Keeps a variable discount variable: for 'variable_percentage' the choices become
  // 'variable_percentage' and 'variable_amount', for 'percentage' they are 'percentage' and
  // 'amount'.
  const kind = isVariable(discount.type) ? 'variable_' : ''

  // The plain values are ignored: what counts is the edit, which knows what was changed since
  // loading.
  async function save(_: DiscountFormValues, edit: EditOf<DiscountFormValues>) {
    // Type and amount are compared as one value and then spread into columns again. Changing 10 to
    // 12 percent thus gives { type: 'percentage', amount: 12 }, not the amount alone.
    const change = { id: discount.id, edit: convertEdit(edit(toTerms), fromTerms) }
    // The permission comes first: when it is refused, `mutateAsync` is not called and nothing is
    // sent.
    const isSaved = may('update') && (await succeeds('update', update.mutateAsync(change)))
    if (isSaved && isRoute) showAlert('Success', 'Discount updated successfully')
    // False, whether from a refusal or a failed write, keeps the form open with its entries.
    return isSaved
  }

  async function askToDelete() {
    // Asked before the question, so nobody confirms a deletion that is then refused.
    if (!may('delete')) return
    const isWanted = await confirm({
      title: 'Delete Discount',
      message: `Are you sure you want to delete "${discount.name}"? This action cannot be undone.`,
      confirmText: 'Delete',
      isDestructive: true,
    })
    if (!isWanted) return
    // Not called once the form is closed, so they cannot close what was opened since.
    const onSuccess = () => {
      if (isRoute) showAlert('Success', 'Discount deleted.')
      onClose()
    }
    // Need not be awaited: a failed delete is turned into an alert and does not reject, and the
    // form stays open.
    void succeeds('delete', remove.mutateAsync(discount.id, { onSuccess }))
  }

  return (
    <FormSheet
      form={form}
      frame={isRoute ? 'screen' : 'sheet'}
      title="Edit Discount"
      saveLabel={update.isPending ? 'Saving...' : 'Save'}
      cannotSave={remove.isPending && 'Deleting...'}
      hasChanges={isRoute ? false : undefined}
      discard={UNSAVED_CHANGES}
      onSave={save}
      onClose={onClose}
    >
      <NameField control={control} placeholder="Discount name" />
      <Row>
        <ValueField control={control} placeholder="0.00" invalid="Enter a valid positive amount" />
        <SelectField
          fill
          control={control}
          name="type"
          label="Type"
          look="segments"
          rules={{ deps: 'amount' }}
          choices={[
            { value: `${kind}percentage`, label: '%' },
            { value: `${kind}amount`, label: symbol },
          ]}
        />
      </Row>
      <Label kind="caption" tone="muted">
        Leave the discount amount blank to enter at the time of sale. Discounts are applied to the ticket
        before tax is calculated.
      </Label>
      <Section rows title="OPTIONS">
        <AfterTaxField control={control} />
      </Section>
      <Button
        variant="danger"
        label={remove.isPending ? 'Deleting...' : 'Delete Discount'}
        disabled={remove.isPending || update.isPending}
        onPress={askToDelete}
      />
    </FormSheet>
  )
}
