/*
 * Keeps the variation and the quantity of an open picker together in one state, so that neither
 * changes without the other being considered. Changes of quantity and of variation both pass
 * through `capQuantity`, which holds the number between 1 and the stock where stock counts.
 */
import { showAlert } from '@/services/platform/device/alert'
import { useCheckoutSettingsStore } from '@/store/useCheckoutSettingsStore'
import type { CatalogItem, ItemVariation } from '@/types/catalog'

import { isVariationSoldOut } from '../library/item-offer'
import { capQuantity, firstOffered } from './variation-rules'
import { useFreshState } from '@/hooks/useFreshState'

interface VariationChoice {
  variation?: ItemVariation
  quantity: number
}

/** Which variation of an item, and how many, beginning with `first`. `fallback` stands in where none is active. */
export function useVariationChoice(item: CatalogItem, fallback?: ItemVariation, first?: ItemVariation) {
  const allowOutOfStockSales = useCheckoutSettingsStore((settings) => settings.allowOutOfStockSales)
  // A given `first` is taken without a look at its stock, which is why `canAdd` tests the current
  // variation again.
  const start: VariationChoice = {
    variation: first ?? firstOffered(item, allowOutOfStockSales) ?? fallback,
    quantity: 1,
  }
  // The basis is a string, which stays equal between renders while `start` is a new object each
  // time. Another item, or a switch of the stock setting, starts the choice over.
  const [{ variation, quantity }, change] = useFreshState(`${item.id} ${allowOutOfStockSales}`, start)

  const isSoldOut = (of: ItemVariation) => isVariationSoldOut(item, of, allowOutOfStockSales)
  const capFor = (of: ItemVariation | undefined, wanted: number) =>
    capQuantity(item, of, wanted, allowOutOfStockSales)

  return {
    variation,
    quantity,
    isSoldOut,
    canAdd: variation !== undefined && !isSoldOut(variation),
    cap: (wanted: number) => capFor(variation, wanted),
    // `next` gets the latest quantity, so quick taps add up. With 7 in stock, 7 plus 1 stays 7.
    changeQuantity: (next: (previous: number) => number) =>
      change((previous) => ({ ...previous, quantity: capFor(previous.variation, next(previous.quantity)) })),
    choose: (chosen: ItemVariation) => {
      if (isSoldOut(chosen)) return showAlert('Out of stock', `${chosen.name} is out of stock.`)
      // The quantity carries over and is cut to the new stock: 5 becomes 2 where 2 are left.
      change((previous) => ({ variation: chosen, quantity: capFor(chosen, previous.quantity) }))
    },
  }
}
