import type { CartLine } from '@/types/cart'

import { DiscountBadge } from './DiscountBadge'
import { CardText, EditorCard } from './EditorCard'

export function LineDiscountCard({ line, onEdit }: { line: CartLine; onEdit: () => void }) {
  const hasDiscount = line.itemDiscount !== undefined || (line.manualDiscountAmount ?? 0) > 0
  return (
    <EditorCard title="Discount" action={{ label: hasDiscount ? 'Edit' : 'Add', onPress: onEdit }}>
      {hasDiscount ? <DiscountBadge line={line} /> : <CardText>No discount applied</CardText>}
    </EditorCard>
  )
}
