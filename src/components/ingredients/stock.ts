import type { GlyphName } from '@/components/ui/glyph'
import type { Tone } from '@/components/ui/Label'
import type { Ingredient } from '@/services/domain/ingredient-service'
import { parseAmount } from '@/utils/amount'

/** By what is left of the quantity that was first bought. */
export function getStockStatus({ current_stock, quantity }: Pick<Ingredient, 'current_stock' | 'quantity'>) {
  const share = current_stock / quantity
  if (share <= 0.1) return { label: 'Critical', tone: 'danger' } as const
  return share <= 0.25
    ? ({ label: 'Low', tone: 'warning' } as const)
    : ({ label: 'Good', tone: 'success' } as const)
}

const MOVEMENT_ICONS: Record<string, GlyphName> = {
  sale: 'cart-outline',
  purchase: 'add-circle-outline',
  adjustment: 'sync-outline',
  production: 'construct-outline',
}

export const getMovementIcon = (type: string): GlyphName => MOVEMENT_ICONS[type] ?? 'swap-horizontal'

export const formatQuantity = (quantity: number): string => `${quantity > 0 ? '+' : ''}${quantity}`

export function getMovementColor(type: string, quantity: number): Tone {
  if (type === 'sale' || quantity < 0) return 'danger'
  return type === 'purchase' || quantity > 0 ? 'success' : 'warning'
}

/** The rules of a field for a number above 0. */
export const above0 = (message: string) => ({
  validate: (typed: unknown) => (parseAmount(String(typed)) ?? 0) > 0 || message,
})
