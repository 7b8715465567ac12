import { Label } from '@/components/ui/Label'
import { Card, Column, Row } from '@/components/ui/layout'
import { ProgressBar } from '@/components/ui/ProgressBar'
import type { RankedSalesRow } from '@/types/report'
import { formatCount } from '@/utils/number-format'

import { categoryBarsOf } from './chart-data'
import { useReportMoney } from './useReportMoney'

export function CategoryBarChart({ categories }: { categories: readonly RankedSalesRow[] }) {
  const formatCurrency = useReportMoney()
  if (categories.length === 0) return null
  return (
    <Card>
      {categoryBarsOf(categories).map(({ name, amount, count, share }, place) => (
        <Column key={place} gap="xs">
          <Row>
            <Label fill numberOfLines={1}>
              {name}
            </Label>
            <Label kind="strong" figure>
              {formatCurrency(amount)}
            </Label>
          </Row>
          <ProgressBar label={name} share={share} />
          {count > 0 && <Label kind="caption" tone="muted">{`${formatCount(count)} sold`}</Label>}
        </Column>
      ))}
    </Card>
  )
}
