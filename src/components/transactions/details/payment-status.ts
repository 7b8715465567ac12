import type { GlyphName } from '@/components/ui/glyph'
import type { Tone } from '@/components/ui/Label'
import { isSuccessfulPayment } from '@/services/domain/reports/values'
import type { TransactionRecord } from '@/types/transaction'

interface Badge {
  label: string
  tone: Tone
  icon: GlyphName
}

const PAID: Badge = { label: 'PAID', tone: 'success', icon: 'checkmark-circle-outline' }
const PARTIAL: Badge = { label: 'PARTIAL', tone: 'warning', icon: 'time-outline' }
const UNPAID: Badge = { label: 'UNPAID', tone: 'danger', icon: 'alert-circle-outline' }
const PENDING: Badge = { label: 'PENDING', tone: 'warning', icon: 'time-outline' }

export const isWaiting = ({ sync_status }: TransactionRecord): boolean => sync_status === 'pending'

/** What has to be said of the money: nothing where it came in with the sale. */
export function findMoneyBadge(payment: TransactionRecord): Badge | null {
  const status = payment.payment_status ?? ''
  if (payment.api_source === 'CREDIT_SALE')
    return status === 'paid' ? PAID : status === 'partial' ? PARTIAL : UNPAID
  if (isSuccessfulPayment(payment)) return null
  return status.toLowerCase() === 'pending' ? PENDING : { ...UNPAID, label: status.toUpperCase() }
}

/** Failed, paid twice or never confirmed: neither received, nor awaited, nor owed. */
export function isNoSale(payment: TransactionRecord): boolean {
  const badge = findMoneyBadge(payment)
  return badge !== null && badge !== PENDING && payment.api_source !== 'CREDIT_SALE'
}

export const statusToneOf = (payment: TransactionRecord): Tone =>
  payment.payment_status ? (findMoneyBadge(payment)?.tone ?? 'success') : 'muted'

const STATUS_LABELS = new Map([
  ['', 'Pending'],
  ['paid', 'Paid'],
  ['partial', 'Partial Payment'],
  ['unpaid', 'Unpaid'],
  ['completed', 'Completed'],
])

export function statusLabelOf({ payment_status }: TransactionRecord): string {
  const status = payment_status ?? ''
  return STATUS_LABELS.get(status) ?? status
}
