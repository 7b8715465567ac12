import { format } from 'date-fns/format'
import { parseISO } from 'date-fns/parseISO'
import { useState } from 'react'
import { type Control, useController, useForm, useWatch } from 'react-hook-form'

import { Button } from '@/components/ui/Button'
import { DateField } from '@/components/ui/form/DateField'
import { PressField } from '@/components/ui/form/Field'
import { AmountField, FormField } from '@/components/ui/form/FormField'
import { FormSheet } from '@/components/ui/form/FormSheet'
import { SelectField } from '@/components/ui/form/SelectField'
import { Label } from '@/components/ui/Label'
import { PickerSheet } from '@/components/ui/list/PickerSheet'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { useExpenseCategories, useVendors } from '@/hooks/queries/useExpenses'
import { useCreateExpense, useUpdateExpense } from '@/hooks/queries/useExpenseWrites'
import { uploadAttachment } from '@/services/domain/expense-service/attachments'
import { EXPENSE_TYPE_OPTIONS, getExpenseCategoryInfo } from '@/services/domain/expense-service/categories'
import { showAlert } from '@/services/platform/device/alert'
import { randomUUID } from '@/services/platform/device/random'
import type { Expense } from '@/types/expense'
import { parseAmount } from '@/utils/amount'

import { CreateVendorModal } from '../vendor/CreateVendorModal'
import { EditVendorModal } from '../vendor/EditVendorModal'
import { type Attachment, AttachmentField } from './AttachmentField'

const toBillForm = (bill?: Expense) => ({
  id: bill?.id ?? randomUUID(),
  vendorId: bill?.vendor_id ?? '',
  amount: String(bill?.amount ?? ''),
  category: bill?.category ?? '',
  type: bill?.expense_type ?? '',
  dueDate: bill?.due_date ? parseISO(bill.due_date) : new Date(),
  billId: bill?.bill_id ?? '',
  message: bill?.message ?? '',
  attachment: (bill?.attachment_url ?? null) as Attachment,
})

type BillValues = ReturnType<typeof toBillForm>

const TYPES = EXPENSE_TYPE_OPTIONS.map(({ id, name, shortName }) => ({
  value: id,
  label: `${name} (${shortName})`,
}))

const amountOf = (typed: unknown) => Math.round((parseAmount(String(typed)) ?? 0) * 100) / 100

/** Without a bill, it makes a new one. */
export function BillForm({ bill, onClose }: { bill?: Expense; onClose: () => void }) {
  const [defaultValues] = useState(() => toBillForm(bill))
  const form = useForm({ defaultValues })
  const { control } = form
  const required = useWatch({ control, name: ['vendorId', 'amount', 'category', 'type'] })
  const attachment = useController({ control, name: 'attachment' }).field
  const [isUploading, setUploading] = useState(false)
  const categories = useExpenseCategories()
  const create = useCreateExpense()
  const update = useUpdateExpense()

  const choices = (categories.data ?? []).map(({ id, name, icon }) => ({
    value: id,
    label: name,
    leading: <Label>{icon}</Label>,
  }))
  const stored = defaultValues.category
  const former =
    stored && !choices.some(({ value }) => value === stored)
      ? [{ value: stored, label: getExpenseCategoryInfo(stored).name }]
      : []

  /** When the upload fails the bill is saved all the same, with the document that it had. */
  async function storeAttachment(held: Attachment) {
    if (held === null || typeof held === 'string') return held
    setUploading(true)
    const address = await uploadAttachment(held).catch((error: unknown) => {
      console.error('[Expenses] Attachment upload failed:', error)
      showAlert('Upload Failed', 'Could not upload attachment. Please try again.')
      return bill?.attachment_url ?? null
    })
    setUploading(false)
    return address
  }

  async function save({ id, ...values }: BillValues) {
    const input = {
      vendor_id: values.vendorId,
      amount: amountOf(values.amount),
      category: values.category,
      expense_type: values.type,
      due_date: format(values.dueDate, 'yyyy-MM-dd'),
      bill_id: values.billId.trim() || null,
      message: values.message.trim() || null,
      attachment_url: await storeAttachment(values.attachment),
    }
    return bill ? update.mutateAsync({ id, input }) : create.mutateAsync({ ...input, id })
  }

  return (
    <FormSheet
      form={form}
      frame="panel"
      title={bill ? 'Edit bill' : 'Bill details'}
      saveLabel={bill ? 'Save bill' : 'Create bill'}
      cannotSave={!required.every(Boolean) && 'Please fill in all required fields.'}
      onSave={save}
      onClose={onClose}
    >
      <VendorField control={control} isNew={!bill} />
      <AmountField
        control={control}
        name="amount"
        label="Bill amount"
        required
        rules={{ validate: (typed) => amountOf(typed) > 0 || 'Enter an amount above 0' }}
      />
      <SelectField
        control={control}
        name="category"
        label="Category"
        placeholder="Category"
        required
        choices={[...choices, ...former]}
        picker={{ query: categories }}
      />
      <SelectField
        control={control}
        name="type"
        label="Expense type"
        placeholder="Expense type"
        required
        choices={TYPES}
      />
      <DateField control={control} name="dueDate" label="Due date" pattern="'Due' dd/MM/yyyy" />
      <FormField
        control={control}
        name="billId"
        label="Bill ID (optional)"
        hint={
          bill ? undefined : 'This will appear on the cheque memo line and in the payment notification email.'
        }
      />
      <FormField control={control} name="message" label="Message for vendor (optional)" multiline />
      <AttachmentField value={attachment.value} onChange={attachment.onChange} isUploading={isUploading} />
    </FormSheet>
  )
}

function VendorField({ control, isNew }: { control: Control<BillValues>; isNew: boolean }) {
  const { field } = useController({ control, name: 'vendorId' })
  const vendors = useVendors()
  const may = usePermissionGuard('pos')
  const [open, setOpen] = useState<'picker' | 'new' | 'edit' | null>(null)
  const close = () => setOpen(null)
  const vendor = vendors.data?.find(({ id }) => id === field.value)
  const lacksAccount = isNew && vendor && !vendor.bank_account_number

  return (
    <>
      <PressField
        label="Vendor"
        placeholder="Vendor"
        required
        icon="search"
        text={vendor?.name}
        hint={lacksAccount ? 'Vendor does not have a bank account added.' : (vendor?.email ?? undefined)}
        onPress={() => setOpen('picker')}
      />
      {vendor && (
        <Button
          compact
          variant="text"
          label={lacksAccount ? 'Add vendor account details' : 'Edit vendor'}
          onPress={() => may('update') && setOpen('edit')}
        />
      )}
      {open === 'picker' && (
        <PickerSheet
          title="Select vendor"
          searchPlaceholder="Search"
          query={vendors}
          choices={vendors.data?.map(({ id, name }) => ({ value: id, label: name }))}
          empty={{ title: 'No vendors found' }}
          header={
            <Button
              variant="text"
              icon="add"
              label="Add a new vendor"
              onPress={() => may('create') && setOpen('new')}
            />
          }
          value={field.value}
          onPick={field.onChange}
          onClose={close}
        />
      )}
      {open === 'new' && <CreateVendorModal presentation="modal" onClose={close} />}
      {open === 'edit' && vendor && <EditVendorModal presentation="modal" vendor={vendor} onClose={close} />}
    </>
  )
}
