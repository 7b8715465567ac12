import { providerNames } from '@/constants/payment-methods'
import { parseJsonRecord } from '@/utils/json'

/** What one part of a sale was paid with, in the words of whoever took it. */
export interface SplitPaymentPart {
  amount: number
  paymentType?: string
  paymentMethod?: string
  selectedNetwork?: string
  note?: string
}

const displayLabels = [
  ...(['lipaNamba', 'card', 'deliveryService'] as const).flatMap(providerNames),
  'Airtel Money',
  'M-Pesa',
  'Mixx by Yas',
]

const normalizePaymentLabel = (text?: string | null): string =>
  (text ?? '').trim().toLowerCase().replace(/[_-]+/g, ' ').replace(/\s+/g, ' ')

const SPLIT_PAYMENT_METHOD_LABELS: ReadonlyMap<string, string> = new Map([
  ...displayLabels.map((label) => [normalizePaymentLabel(label), label] as const),
  ['vodacom', 'Voda Lipa'],
  ['mpesa', 'M-Pesa'],
])

const commonMethods: readonly [method: string, labels: string[]][] = [
  ['mobile', ['mobile', 'mobile money', 'lipa namba', 'lipa namba / till number']],
  ['card', ['card', 'card payment', 'card payments']],
  ['cheque', ['cheque', 'check']],
  ['Gift or Certificate', ['gift or certificate', 'other gift card or certificate', 'gift certificate']],
  ['complimentary', ['complimentary']],
]

export function normalizeSplitPaymentMethod(part: Partial<SplitPaymentPart>): string {
  const labels = [part.paymentMethod, part.selectedNetwork, part.paymentType].map(normalizePaymentLabel)
  if (labels.some((label) => label === 'cash' || label === 'cash payment')) return 'cash'
  const named = labels.find((label) => SPLIT_PAYMENT_METHOD_LABELS.has(label))
  if (named) return SPLIT_PAYMENT_METHOD_LABELS.get(named)!
  return commonMethods.find(([, names]) => labels.some((label) => names.includes(label)))?.[0] ?? 'others'
}

export const getSplitPaymentDisplayLabel = (part: Partial<SplitPaymentPart>): string | null =>
  (part.selectedNetwork || part.paymentMethod || part.paymentType || '').trim() || null

/** The backend makes the parts' rows from it. */
export const splitSummary = (total: number, parts: readonly SplitPaymentPart[]): string =>
  JSON.stringify({
    split: {
      total,
      parts: parts.map((part) => ({
        amount: part.amount,
        paymentType: part.paymentType,
        paymentMethod: normalizeSplitPaymentMethod(part),
        selectedNetwork: part.selectedNetwork,
        displayMethod: getSplitPaymentDisplayLabel(part),
        note: part.note,
      })),
    },
  })

export interface PaidPart {
  method: string
  amount: number
}

/** Those of a `splitSummary`; none in any other text. */
export function paidPartsIn(description?: string | null): PaidPart[] {
  const { parts } = Object(parseJsonRecord(description)?.split) as { parts?: unknown }
  if (!Array.isArray(parts)) return []
  return parts.map((part) => {
    const { displayMethod, paymentMethod, amount } = Object(part) as Record<string, unknown>
    return { method: String(displayMethod || paymentMethod || 'Payment'), amount: Number(amount) || 0 }
  })
}
