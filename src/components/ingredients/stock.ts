import type { GlyphName } from '@/components/ui/glyph'
import type { Ingredient, RecipeStockMovement } from '@/services/domain/ingredient-service'
import { parseAmount } from '@/utils/amount'

/** By what is left of the quantity that was first bought. */
export function getStockStatus({ current_stock, quantity }: Pick<Ingredient, 'current_stock' | 'quantity'>) {
  const share = current_stock / quantity
  if (share <= 0.1) return { label: 'Critical', tone: 'danger' } as const
  return share <= 0.25
    ? ({ label: 'Low', tone: 'warning' } as const)
    : ({ label: 'Good', tone: 'success' } as const)
}

export const MOVEMENT_ICONS: Record<string, GlyphName> = {
  sale: 'cart-outline',
  purchase: 'add-circle-outline',
  adjustment: 'sync-outline',
  production: 'construct-outline',
}

export function movementTone({ movement_type, quantity }: RecipeStockMovement) {
  if (movement_type === 'sale' || quantity < 0) return 'danger'
  return movement_type === 'purchase' || quantity > 0 ? 'success' : 'warning'
}

/** The rules of a field for a number above 0. */
export const above0 = (message: string) => ({
  validate: (typed: unknown) => (parseAmount(String(typed)) ?? 0) > 0 || message,
})
