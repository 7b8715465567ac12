import { ThemedText } from '@/components/ui/ThemedText'
import type { CartLine } from '@/types/cart'

import { DiscountBadge } from './DiscountBadge'
import { EditorCard } from './EditorCard'

export function LineDiscountCard({ line, onEdit }: { line: CartLine; onEdit: () => void }) {
  const hasDiscount = line.itemDiscount !== undefined || (line.manualDiscountAmount ?? 0) > 0
  return (
    <EditorCard title="Discount" action={{ label: hasDiscount ? 'Edit' : 'Add', onPress: onEdit }}>
      {hasDiscount ? (
        <DiscountBadge line={line} />
      ) : (
        <ThemedText style={{ opacity: 0.6 }}>No discount applied</ThemedText>
      )}
    </EditorCard>
  )
}
