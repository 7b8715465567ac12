import type { ReactNode } from 'react'
import { StyleSheet } from 'react-native'

import { Label } from '@/components/ui/Label'
import { Card, Row } from '@/components/ui/layout'
import { useIsTablet } from '@/hooks/layout/useIsTablet'

import { formatPercentage } from './formats'

export interface SummaryCardProps {
  value: string | number
  label: string
  /** Percent. */
  change?: number
  /** For costs: less is the good news. */
  invert?: boolean
}

export function SummaryCard({ value, label, change = NaN, invert = false }: SummaryCardProps) {
  const changeText = formatPercentage(change)
  // Three or two in a row. A long amount widens its card, and is never cut off.
  const minWidth = useIsTablet() ? '32%' : '48.5%'
  const isFavourable = invert ? change < 0 : change >= 0
  return (
    <Card
      accessible
      role="group"
      aria-label={[label, String(value), changeText].filter(Boolean).join(', ')}
      gap="xs"
      padding="md"
      style={{ flexGrow: 1, minWidth }}
    >
      <Label kind="title" figure>
        {value}
      </Label>
      <Label kind="overline" tone="muted" style={styles.capitals}>
        {label}
      </Label>
      {changeText ? (
        <Label kind="strong" tone={isFavourable ? 'success' : 'danger'}>
          {changeText}
        </Label>
      ) : null}
    </Card>
  )
}

export function SummaryGrid({ children }: { children: ReactNode }) {
  return (
    <Row wrap gap="sm" style={styles.grid}>
      {children}
    </Row>
  )
}

const styles = StyleSheet.create({
  grid: { alignItems: 'stretch' },
  capitals: { textTransform: 'uppercase' },
})
