import { format } from 'date-fns/format'
import { parseISO } from 'date-fns/parseISO'
import { useState } from 'react'
import { useController, useForm, useWatch } from 'react-hook-form'

import { DateField } from '@/components/ui/form/DateField'
import { AmountField, FormField } from '@/components/ui/form/FormField'
import { FormSheet } from '@/components/ui/form/FormSheet'
import type { EditOf } from '@/components/ui/form/useFormFlow'
import { SelectField } from '@/components/ui/form/SelectField'
import { Label } from '@/components/ui/Label'
import { useExpenseCategories, useVendors } from '@/hooks/queries/useExpenses'
import { useCreateExpense, useUpdateExpense } from '@/hooks/queries/useExpenseWrites'
import { uploadAttachment } from '@/services/domain/expense-service/attachments'
import { EXPENSE_TYPE_OPTIONS, getExpenseCategoryInfo } from '@/services/domain/expense-service/categories'
import { backendNow } from '@/services/platform/backend-clock'
import { showAlert } from '@/services/platform/device/alert'
import { randomUUID } from '@/services/platform/device/random'
import type { Expense } from '@/types/expense'
import { parseAmount } from '@/utils/amount'
import { toCents } from '@/utils/money'

import { type Attachment, AttachmentField } from './AttachmentField'
import { VendorField } from './VendorField'

const toBillForm = (bill?: Expense) => ({
  id: bill?.id ?? randomUUID(),
  vendorId: bill?.vendor_id ?? '',
  amount: String(bill?.amount ?? ''),
  category: bill?.category ?? '',
  type: bill?.expense_type ?? '',
  dueDate: bill?.due_date ? parseISO(bill.due_date) : backendNow(),
  billId: bill?.bill_id ?? '',
  message: bill?.message ?? '',
  attachment: (bill?.attachment_url ?? null) as Attachment,
})

type BillValues = ReturnType<typeof toBillForm>

const TYPES = EXPENSE_TYPE_OPTIONS.map(({ id, name, shortName }) => ({
  value: id,
  label: `${name} (${shortName})`,
}))

const amountOf = (typed: unknown) => toCents(parseAmount(String(typed)) ?? 0) / 100

/** All but the document, which has yet to be uploaded. */
const toBillRecord = (values: BillValues) => ({
  vendor_id: values.vendorId,
  amount: amountOf(values.amount),
  category: values.category,
  expense_type: values.type,
  due_date: format(values.dueDate, 'yyyy-MM-dd'),
  bill_id: values.billId.trim() || null,
  message: values.message.trim() || null,
})

export function CreateExpenseModal({ onClose }: { onClose: () => void }) {
  return <BillForm onClose={onClose} />
}

export function EditExpenseModal({ expense, onClose }: { expense: Expense; onClose: () => void }) {
  return <BillForm bill={expense} onClose={onClose} />
}

function BillForm({ bill: listed, onClose }: { bill?: Expense; onClose: () => void }) {
  // The bill as it was when the form opened: what a colleague changes meanwhile is no change of this form.
  const [bill] = useState(listed)
  const [defaultValues] = useState(() => toBillForm(bill))
  const form = useForm({ defaultValues })
  const { control } = form
  const required = useWatch({ control, name: ['amount', 'category', 'type'] })
  const vendorId = useController({ control, name: 'vendorId' }).field
  const attachment = useController({ control, name: 'attachment' }).field
  const [isUploading, setUploading] = useState(false)
  const vendors = useVendors()
  const categories = useExpenseCategories()
  const create = useCreateExpense()
  const update = useUpdateExpense()

  // A vendor deleted meanwhile counts as none. The list may lack the bill's own, at another location.
  const known = [...(vendors.data ?? []), bill?.vendor]
  const vendor = known.find((one) => one?.id === vendorId.value) ?? undefined
  const isComplete = vendor && required.every((text) => text.trim())
  const labels = bill
    ? { idle: 'Save bill', busy: 'Saving...' }
    : { idle: 'Create bill', busy: 'Creating...' }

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

  const attached = bill?.attachment_url ?? null

  /** When the upload fails the bill is saved all the same, with the document that it had. */
  async function storeAttachment(chosen: Attachment) {
    if (chosen === null || typeof chosen === 'string') return chosen
    setUploading(true)
    const address = await uploadAttachment(chosen).catch((error: unknown) => {
      console.error('[Expenses] Attachment upload failed:', error)
      showAlert('Upload Failed', 'Could not upload attachment. Please try again.')
      return attached
    })
    setUploading(false)
    return address
  }

  async function save(values: BillValues, edit: EditOf<BillValues>) {
    const { id } = values
    const attachment_url = await storeAttachment(values.attachment)
    if (!bill) return create.mutateAsync({ ...toBillRecord(values), attachment_url, id })
    const toRecord = (form: BillValues) => ({
      ...toBillRecord(form),
      attachment_url: form === values ? attachment_url : attached,
    })
    return update.mutateAsync({ id, edit: edit(toRecord) })
  }

  return (
    <FormSheet
      form={form}
      frame="panel"
      title={bill ? 'Edit bill' : 'Bill details'}
      saveLabel={create.isPending || update.isPending ? labels.busy : labels.idle}
      cannotSave={!isComplete && 'Please fill in all required fields.'}
      onSave={save}
      onClose={onClose}
    >
      <VendorField vendors={vendors} vendor={vendor} onPick={vendorId.onChange} isBillNew={!bill} />
      <AmountField
        control={control}
        name="amount"
        label="Bill amount"
        required
        isMoney
        rules={{ validate: (typed) => amountOf(typed) >= 0 || 'The amount cannot be negative' }}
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
