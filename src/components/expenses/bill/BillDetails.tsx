import { Button } from '@/components/ui/Button'
import { confirm } from '@/components/ui/confirm'
import { Label } from '@/components/ui/Label'
import { Card, Row } from '@/components/ui/layout'
import type { QueryState } from '@/components/ui/list/QueryView'
import { Notice } from '@/components/ui/Notice'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { ProgressBar } from '@/components/ui/ProgressBar'
import { Page } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { Footer } from '@/components/ui/screen/SideDrawer'
import { StatusBadge } from '@/components/ui/StatusBadge'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { useIsBillOutdated } from '@/hooks/queries/useExpenses'
import { useCreateExpensePayment, useDeleteExpense } from '@/hooks/queries/useExpenseWrites'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { getExpenseCategoryInfo, getExpenseTypeInfo } from '@/services/domain/expense-service/categories'
import { progressOf, remainingOf } from '@/services/domain/expense-service/figures'
import { showAlert } from '@/services/platform/device/alert'
import { openAddress } from '@/services/platform/device/links'
import { randomUUID } from '@/services/platform/device/random'
import type { Expense } from '@/types/expense'

import { RecordExpensePaymentModal } from '../payment/RecordExpensePaymentModal'
import { AttachedPicture } from './AttachmentField'
import { dueDayOf, isPartlyPaid, isPictureAddress, statusOf, vendorNameOf } from './bills'

interface BillDetailsProps {
  bill: Expense
  /** The query that the bill comes from. */
  list: QueryState<Expense[]>
  onEdit: () => void
  /** Whether the form for a payment is open. */
  isPaying: boolean
  onPay: (isPaying: boolean) => void
}

export function BillDetails(details: BillDetailsProps) {
  const { bill } = details
  const money = useCurrencyFormatter()
  const type = getExpenseTypeInfo(bill.expense_type)
  const { status, bill_id, message, attachment_url } = bill
  return (
    <>
      <Page>
        <Label
          accessibilityRole="header"
          kind="title"
          numberOfLines={2}
        >{`Bill from ${vendorNameOf(bill)}`}</Label>
        <Card gap="xs">
          <Row between>
            <Label tone="muted">Bill amount</Label>
            <StatusBadge {...statusOf(bill)} />
          </Row>
          <Label kind="display">{money(bill.amount)}</Label>
        </Card>
        {(status === 'paid' || isPartlyPaid(bill)) && <Payments bill={bill} />}
        <Section rows>
          <SettingRow title="Bill due" value={dueDayOf(bill)} />
          <SettingRow title="Vendor" note={<VendorLines bill={bill} />} />
          <SettingRow title="Category" value={getExpenseCategoryInfo(bill.category).name} />
          {type && <SettingRow title="Expense type" trailing={<StatusBadge label={type.shortName} />} />}
          {bill_id ? <SettingRow title="Bill ID" value={bill_id} /> : null}
          {message ? <SettingRow title="Message" subtitle={message} /> : null}
        </Section>
        {attachment_url ? <StoredAttachment address={attachment_url} /> : null}
      </Page>
      <Actions {...details} />
    </>
  )
}

function VendorLines({ bill }: { bill: Expense }) {
  const email = bill.vendor?.email
  return (
    <>
      <Label>{vendorNameOf(bill)}</Label>
      {email ? (
        <Label kind="caption" tone="muted">
          {email}
        </Label>
      ) : null}
    </>
  )
}

function Payments({ bill }: { bill: Expense }) {
  const money = useCurrencyFormatter()
  const progress = progressOf(bill)
  const line = (title: string, value: string, tone: 'success' | 'danger') => (
    <Row>
      <Label fill>{title}</Label>
      <Label kind="strong" tone={tone} figure>
        {value}
      </Label>
    </Row>
  )
  return (
    <Card gap="sm">
      {isPartlyPaid(bill) && (
        <>
          <Label kind="strong">Payment Progress</Label>
          <ProgressBar label="Payment Progress" share={progress / 100} tone="success" />
          <Label kind="caption" tone="muted">{`${Math.round(progress)}% paid`}</Label>
        </>
      )}
      {line('Amount Paid', money(bill.paid_amount ?? 0), 'success')}
      {bill.status === 'paid'
        ? line('Status', '✓ Fully Paid', 'success')
        : line('Amount Remaining', money(remainingOf(bill)), 'danger')}
    </Card>
  )
}

function StoredAttachment({ address }: { address: string }) {
  const open = () =>
    void openAddress(address).catch(() => showAlert('Error', 'The attachment could not be opened.'))
  return (
    <Section title="Attachment">
      {isPictureAddress(address) ? (
        <PressableOpacity accessibilityLabel="View attachment" onPress={open}>
          <AttachedPicture uri={address} />
        </PressableOpacity>
      ) : (
        <Button variant="secondary" icon="open-outline" label="View attachment" onPress={open} />
      )}
    </Section>
  )
}

function Actions({ bill, list, onEdit, isPaying, onPay }: BillDetailsProps) {
  const money = useCurrencyFormatter()
  const isTablet = useIsTablet()
  const may = usePermissionGuard('pos')
  const pay = useCreateExpensePayment()
  const remove = useDeleteExpense()
  const isOutdated = useIsBillOutdated(bill.id)
  const resting = isOutdated && (list.isError ? 'Refresh the bill first.' : 'The bill is being read again.')
  const from = `this bill from ${vendorNameOf(bill)}`

  async function handleMarkAsPaid() {
    const amount = remainingOf(bill)
    if (amount <= 0) return showAlert('Already Paid', 'This bill is already fully paid.')
    const message = `Mark ${from} as fully paid?\n\nThis will record a payment of ${money(amount)}`
    if (!(await confirm({ title: 'Mark as Paid', message, confirmText: 'Mark as Paid' }))) return
    pay.mutate({
      id: randomUUID(),
      expense_id: bill.id,
      amount,
      paid_before: bill.paid_amount,
      payment_method: 'manual',
      notes: 'Marked as paid',
    })
  }

  async function handleDeleteExpense() {
    const message = `Are you sure you want to delete ${from}?`
    if (await confirm({ title: 'Delete Bill', message, confirmText: 'Delete', isDestructive: true }))
      remove.mutate(bill)
  }

  return (
    <Footer>
      {list.isError && (
        <Notice tone="warning" text="Could not refresh this bill. Its figures may be out of date.">
          <Button compact variant="text" label="Try Again" onPress={list.refetch} />
        </Notice>
      )}
      {bill.status !== 'paid' && (
        <Row>
          <Button
            fill
            compact
            variant="secondary"
            label="Record Payment"
            disabled={resting}
            onPress={() => may('update') && onPay(true)}
          />
          <Button
            fill
            compact
            variant="secondary"
            label="Mark as paid"
            disabled={resting}
            onPress={() => may('update') && handleMarkAsPaid()}
          />
        </Row>
      )}
      <Row>
        <Button
          fill
          compact
          variant="danger"
          label={isTablet ? 'Delete' : 'Delete bill'}
          onPress={() => may('delete') && handleDeleteExpense()}
        />
        <Button fill compact label={isTablet ? 'Edit' : 'Edit bill'} onPress={onEdit} />
      </Row>
      {isPaying && <RecordExpensePaymentModal expense={bill} onClose={() => onPay(false)} />}
    </Footer>
  )
}
