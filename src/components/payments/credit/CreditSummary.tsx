import { Label, type Tone } from '@/components/ui/Label'
import { Card, Divider, Row } from '@/components/ui/layout'
import { StatusBadge } from '@/components/ui/StatusBadge'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import type { CreditSaleStatus } from '@/services/domain/payments/payment-record'

const BADGES = {
  paid: { label: 'Fully Paid', tone: 'success', icon: 'checkmark-circle' },
  partial: { label: 'Partial Payment', tone: 'warning', icon: 'time' },
  unpaid: { label: 'Unpaid', tone: 'danger', icon: 'alert-circle' },
} as const

interface CreditSummaryProps {
  amount: number
  amountPaid: number
  balanceDue: number
  status: CreditSaleStatus
}

export function CreditSummary({ amount, amountPaid, balanceDue, status }: CreditSummaryProps) {
  return (
    <>
      <Card gap="sm">
        <Sum name="Total Amount" amount={amount} />
        <Sum name="Amount Paid" amount={amountPaid} tone="primary" />
        <Divider />
        <Sum name="Balance Due" amount={balanceDue} tone={balanceDue > 0 ? 'danger' : 'plain'} />
      </Card>
      <Row>
        <StatusBadge {...BADGES[status]} />
      </Row>
    </>
  )
}

function Sum({ name, amount, tone }: { name: string; amount: number; tone?: Tone }) {
  const formatMoney = useCurrencyFormatter()
  return (
    <Row>
      <Label fill>{name}</Label>
      <Label kind="heading" tone={tone} figure>
        {formatMoney(amount)}
      </Label>
    </Row>
  )
}
