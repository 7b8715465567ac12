import { Label, type Tone } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import type {
  InventoryDrift,
  SuspectedDuplicate,
  UnattributedPayment,
} from '@/services/domain/reconciliation-service'

const MISSING = '—'

// Made once: up to a hundred rows are drawn at a time.
const timeFormat = new Intl.DateTimeFormat(undefined, {
  month: 'short',
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
})

export function formatTime(moment?: string | null): string {
  const time = Date.parse(moment ?? '')
  return Number.isNaN(time) ? MISSING : timeFormat.format(time)
}

const formatMethod = (method?: string | null): string => method?.toUpperCase() || MISSING

interface FindingProps {
  title: string
  /** Without it the title wraps: numbers and references are never cut. */
  titleLines?: number
  details: string
  figure: string
  tone?: Tone
}

function Finding({ title, titleLines, details, figure, tone = 'danger' }: FindingProps) {
  return (
    <Row padding="lg">
      <Column fill gap={0}>
        <Label numberOfLines={titleLines}>{title}</Label>
        <Label kind="caption" tone="muted">
          {details}
        </Label>
      </Column>
      <Label figure kind="strong" tone={tone}>
        {figure}
      </Label>
    </Row>
  )
}

export function PaymentRow({ reference, payment_method, created_at, amount }: Partial<UnattributedPayment>) {
  const formatCurrency = useCurrencyFormatter()
  return (
    <Finding
      title={reference ?? ''}
      details={`${formatMethod(payment_method)} · ${formatTime(created_at)}`}
      figure={formatCurrency(amount ?? 0)}
    />
  )
}

export function DuplicateRow(pair: SuspectedDuplicate) {
  const formatCurrency = useCurrencyFormatter()
  const seconds = Math.round(pair.seconds_apart ?? 0)
  return (
    <Finding
      title={`#${pair.payment_id_a} ↔ #${pair.payment_id_b}`}
      details={`${formatMethod(pair.payment_method)} · ${seconds}s apart · ${formatTime(pair.created_at_b)}`}
      figure={formatCurrency(pair.amount ?? 0)}
    />
  )
}

export function DriftRow({ name, variation_id, cached_balance, ledger_sum, drift }: InventoryDrift) {
  const difference = drift ?? 0
  return (
    <Finding
      title={name || (variation_id ?? '').slice(0, 8)}
      titleLines={1}
      details={`cached ${cached_balance} · ledger ${ledger_sum}`}
      figure={`${difference > 0 ? '+' : ''}${difference}`}
      tone={difference === 0 ? 'muted' : 'warning'}
    />
  )
}
