import { Label } from '@/components/ui/Label'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import type { StockAdjustmentType } from '@/types/stock'

import { isReason, REASONS } from '../stock-adjustment'

export function Reasons({ title, onPick }: { title?: string; onPick: (type: StockAdjustmentType) => void }) {
  return (
    <>
      <Section title={title} rows>
        {Object.keys(REASONS)
          .filter(isReason)
          .map((type) => (
            <SettingRow key={type} title={REASONS[type].label} onPress={() => onPick(type)} />
          ))}
      </Section>
      <Label kind="caption" tone="muted">
        Inventory tracking will be enabled by default for items with a stock count.
      </Label>
    </>
  )
}
