import type { ReactNode } from 'react'

import { Label } from '@/components/ui/Label'
import { Section } from '@/components/ui/screen/Section'
import { isRounding } from '@/services/domain/printing/receipt-data'
import type { TransactionRecord } from '@/types/transaction'
import { fullName } from '@/utils/names'

import { Fact, Facts, MoneyFact } from './facts'
import { SoldLine } from './SoldLine'
import { sumsOf } from './sums'
import type { Wording } from './wordings'

interface SaleBodyProps {
  payment: TransactionRecord
  wording: Wording
  /** Further facts below the total. */
  children?: ReactNode
}

/** Who bought what, for how much: the sections that every view of a payment has. */
export function SaleBody({ payment, wording, children }: SaleBodyProps) {
  const { customer, items } = payment
  const { subtotal, taxes, discount } = sumsOf(payment)
  return (
    <>
      {customer && (
        <Facts title={wording.customer}>
          <Fact label="Name" value={fullName(customer.first_name, customer.last_name) || 'Customer'} />
          {customer.phone_number ? <Fact label="Phone" value={customer.phone_number} /> : null}
          {customer.email ? <Fact label="Email" value={customer.email} /> : null}
        </Facts>
      )}
      {items.length > 0 ? (
        <Section rows title={wording.lines}>
          {items.map((line) => (
            <SoldLine key={line.id} line={line} wording={wording} />
          ))}
        </Section>
      ) : (
        wording.noLines !== undefined && (
          <Section title={wording.lines}>
            <Label tone="muted">{wording.noLines}</Label>
          </Section>
        )
      )}
      <Facts title={wording.sums}>
        <MoneyFact label="Subtotal" amount={subtotal} />
        {taxes.map((tax) => (
          <MoneyFact key={tax.label} {...tax} tone="primary" />
        ))}
        {discount > 0 && (
          <MoneyFact
            label={isRounding(discount, payment.amount, payment.payment_method) ? 'Rounding' : 'Discount'}
            sign="-"
            amount={discount}
            tone="warning"
          />
        )}
        <MoneyFact isStrong label="Total" amount={payment.amount} tone="primary" />
        {children}
      </Facts>
    </>
  )
}
