import type { Recipe } from '@/types/catalog'

/** By the share that is left of the recipe's quantity; without a quantity, by whether anything is left. */
export function stockToneOf({ current_stock, quantity }: Pick<Recipe, 'current_stock' | 'quantity'>) {
  const stock = current_stock ?? 0
  if (stock * 10 <= quantity) return 'danger'
  return stock * 4 <= quantity ? 'warning' : 'success'
}
