/*
 * Sums up the chosen filters in a card: the period's title, or a prompt while it is null, above
 * the sales and time facts.
 */
import { Label } from '@/components/ui/Label'
import { Card, Column, Row } from '@/components/ui/layout'
import { useIsTablet } from '@/hooks/layout/useIsTablet'

export function Preview({ title, sales, time }: { title: string | null; sales: string; time: string }) {
  const isTablet = useIsTablet()
  // The component itself is chosen here, so one body serves both layouts: side by side on a
  // tablet, stacked elsewhere. Sales comes before Time because Object.entries keeps the order in
  // which the keys are written.
  const Facts = isTablet ? Row : Column
  return (
    <Card>
      <Column gap="xs">
        <Label kind="overline" tone="primary">
          REPORT PREVIEW
        </Label>
        <Label kind="title">{title ?? 'Select a custom date range'}</Label>
      </Column>
      <Facts>
        {Object.entries({ Sales: sales, Time: time }).map(([name, fact]) => (
          <Column key={name} gap={0} fill={isTablet}>
            <Label kind="overline" tone="muted" style={{ textTransform: 'uppercase' }}>
              {name}
            </Label>
            {/* An empty fact keeps its line: nothing moves beneath the finger. */}
            <Label kind="strong" numberOfLines={1}>
              {fact || '\u00a0'}
            </Label>
          </Column>
        ))}
      </Facts>
    </Card>
  )
}
