import { useEffect, useEffectEvent, useRef } from 'react'
import { type Control, type FieldValues, useFormState } from 'react-hook-form'

import { useItems } from '@/hooks/queries/useItems'

type StockById = Map<string, number>

/**
 * Other registers go on selling while a form is open. Tells it by how much a variation's stock has changed, so that
 * its figure can be compared with the shelf. Pauses during a save, which changes the stock itself.
 */
export function useStockElsewhere<Values extends FieldValues>(
  itemId: string | undefined,
  control: Control<Values>,
  onChange: (changeOf: (variationId: string) => number) => void,
): void {
  // From this device's cache, without a request: every sale in the shop updates it.
  const variations = useItems({ enabled: false }).data?.find(({ id }) => id === itemId)?.variations
  const { isSubmitting } = useFormState({ control })
  const lastStock = useRef<StockById>(null)
  const tell = useEffectEvent(onChange)

  useEffect(() => {
    if (!variations || isSubmitting) return
    const before = lastStock.current
    const now: StockById = new Map(variations.map(({ id, stock_quantity }) => [id, stock_quantity ?? 0]))
    lastStock.current = now
    const changeOf = (id: string) => (now.get(id) ?? 0) - (before?.get(id) ?? now.get(id) ?? 0)
    if (before && variations.some(({ id }) => changeOf(id) !== 0)) tell(changeOf)
  }, [variations, isSubmitting])
}
