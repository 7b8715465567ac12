import { useEffect, useEffectEvent, useRef } from 'react'
import { type Control, type FieldValues, useFormState } from 'react-hook-form'

import { useItems } from '@/hooks/queries/useItems'

type StockById = Map<string, number>

/**
 * Registers go on selling while a form is open, and who counts the shelf holds it against what the form shows. Tells by
 * how much the stock of a variation has changed since; not during a save, which is about to show its own.
 */
export function useStockElsewhere<Values extends FieldValues>(
  itemId: string | undefined,
  control: Control<Values>,
  onChange: (changeOf: (variationId: string) => number) => void,
): void {
  // What this device has, without a request: every sale in the shop comes by there.
  const variations = useItems({ enabled: false }).data?.find(({ id }) => id === itemId)?.variations
  const { isSubmitting } = useFormState({ control })
  const known = useRef<StockById>(null)
  const tell = useEffectEvent(onChange)

  useEffect(() => {
    if (!variations || isSubmitting) return
    const before = known.current
    const now: StockById = new Map(variations.map(({ id, stock_quantity }) => [id, stock_quantity ?? 0]))
    known.current = now
    const changeOf = (id: string) => (now.get(id) ?? 0) - (before?.get(id) ?? now.get(id) ?? 0)
    if (before && variations.some(({ id }) => changeOf(id) !== 0)) tell(changeOf)
  }, [variations, isSubmitting])
}
