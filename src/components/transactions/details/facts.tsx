import type { ReactNode } from 'react'
import { StyleSheet } from 'react-native'

import { Label, type Tone } from '@/components/ui/Label'
import { Card, Column, Row } from '@/components/ui/layout'
import { Section } from '@/components/ui/screen/Section'
import { useServedBy } from '@/hooks/queries/useTransactions'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import type { TransactionRecord } from '@/types/transaction'
import { formatTeamMemberName } from '@/utils/names'

export const Facts = ({ title, children }: { title?: string; children: ReactNode }) => (
  <Section title={title}>
    <Card gap="sm">{children}</Card>
  </Section>
)

interface FactProps {
  label: string
  value?: string | null
  /** Below the value. */
  note?: string | null
  tone?: Tone
  isStrong?: boolean
  /** The label gives way, not the value. */
  isAmount?: boolean
}

export const Fact = ({ label, value, note, tone, isStrong, isAmount }: FactProps) => (
  <Row style={styles.fact}>
    <Label fill={isAmount} kind={isStrong ? 'heading' : 'body'} tone={isStrong ? 'plain' : 'muted'}>
      {label}
    </Label>
    <Column fill={!isAmount} gap={0}>
      <Label kind={isStrong ? 'heading' : 'body'} tone={tone} selectable style={styles.value}>
        {value}
      </Label>
      {note ? (
        <Label kind="caption" tone="muted" style={styles.value}>
          {note}
        </Label>
      ) : null}
    </Column>
  </Row>
)

export function MoneyFact({
  amount,
  sign = '',
  ...fact
}: FactProps & { amount?: number | null; sign?: string }) {
  return <Fact {...fact} isAmount value={sign + useCurrencyFormatter()(amount ?? 0)} />
}

export function useServer(payment: TransactionRecord) {
  const member = useServedBy(payment)
  return { name: formatTeamMemberName(member) || 'Not assigned', role: member?.job_role?.name }
}

export function ServedBy({ payment }: { payment: TransactionRecord }) {
  const { name, role } = useServer(payment)
  return <Fact label="Served by" value={name} note={role} />
}

const styles = StyleSheet.create({ fact: { alignItems: 'flex-start' }, value: { textAlign: 'right' } })
