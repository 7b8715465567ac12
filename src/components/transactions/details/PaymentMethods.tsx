import { format } from 'date-fns/format'

import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { usePaymentParts } from '@/hooks/queries/useTransactions'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import type { TransactionPart, TransactionRecord } from '@/types/transaction'
import { capitalized } from '@/utils/names'

import { getIconForMethod, getIconForPayment } from './payment-glyphs'

export const methodNameOf = (part: TransactionPart): string =>
  capitalized(part.network_name || part.payment_method || part.method || 'Payment')

export const receiptNumberOf = (reference: string): string => `Receipt #${reference.slice(-4) || 'XXXX'}`

/** The one way in which a sale was paid, or each part of a split one. */
export function PaymentMethods({ payment }: { payment: TransactionRecord }) {
  const formatMoney = useCurrencyFormatter()
  const parts = usePaymentParts(payment)
  if (parts.length === 0) {
    return (
      <Section rows title="PAYMENT METHODS">
        <SettingRow
          icon={getIconForPayment(payment)}
          title={capitalized(payment.payment_method || 'Cash')}
          value={formatMoney(payment.amount)}
        />
      </Section>
    )
  }
  const paidAt = format(payment.created_at, 'MM/dd/yyyy, hh:mm a')
  return parts.map((part, index) => {
    const method = methodNameOf(part)
    return (
      <Section key={index} rows description={`${method.toUpperCase()} PAYMENT ${paidAt}`}>
        <SettingRow
          icon={getIconForMethod(method)}
          title={method}
          subtitle={receiptNumberOf(part.reference || payment.reference)}
          value={formatMoney(part.amount ?? 0)}
        />
      </Section>
    )
  })
}
