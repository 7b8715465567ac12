import type { ReactNode } from 'react'

import { Avatar } from '@/components/ui/Avatar'
import { Label } from '@/components/ui/Label'
import { Card, Row } from '@/components/ui/layout'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { receiptDate } from '@/services/domain/receipt-service/html-rows'
import type { TransactionRecord } from '@/types/transaction'
import { numberFormat } from '@/utils/number-format'
import { toNumeric } from '@/utils/numbers'

import { Fact, Facts, MoneyFact, ServedBy } from './facts'
import { getPaymentIcon } from './payment-glyphs'
import { statusLabelOf, statusToneOf } from './payment-status'
import { methodNameOf } from './PaymentMethods'

function Credit({ payment: { api_source, provider_metadata } }: { payment: TransactionRecord }) {
  if (api_source !== 'CREDIT_SALE' || !provider_metadata) return null
  const { amount_paid, balance_due, due_date } = provider_metadata as Record<string, unknown>
  const balance = toNumeric(balance_due)
  const plain = (amount: number) => numberFormat().format(amount)
  return (
    <Card gap="sm" padding="md">
      <Fact label="Amount Paid" value={plain(toNumeric(amount_paid))} />
      <Fact isStrong label="Balance Due" value={plain(balance)} tone={balance > 0 ? 'danger' : 'success'} />
      {due_date ? <Fact label="Due Date" value={new Date(String(due_date)).toLocaleDateString()} /> : null}
    </Card>
  )
}

/** All that is stored of the payment itself. */
export function PaymentInfo({ payment, actions }: { payment: TransactionRecord; actions: ReactNode }) {
  const formatMoney = useCurrencyFormatter()
  const answers = {
    Source: payment.response_source,
    'Order ID': payment.response_order_id,
    Response: payment.response_desc,
  }
  return (
    <>
      <Facts>
        <Row between>
          <Avatar square name={payment.api_source} icon={getPaymentIcon(payment.api_source)} />
          <Label kind="title" figure>
            {formatMoney(payment.amount)}
          </Label>
        </Row>
        <Fact label="Date" value={receiptDate(new Date(payment.created_at))} />
        <Fact label="Product" value={payment.product} />
        <Fact label="Status" value={statusLabelOf(payment)} tone={statusToneOf(payment)} />
        <Credit payment={payment} />
        <ServedBy payment={payment} />
        <Fact label="Reference" value={payment.reference} />
        <Row>{actions}</Row>
      </Facts>
      <Facts>
        <Fact label="Method" value={payment.api_source} />
        <Fact label="Mobile Number" value={payment.mobile_no} />
        {Object.entries(answers).map(([label, value]) =>
          value ? <Fact key={label} label={label} value={value} /> : null,
        )}
        {payment.parts?.map((part, index) => (
          <MoneyFact key={index} label={methodNameOf(part)} amount={part.amount} />
        ))}
      </Facts>
    </>
  )
}
