import { use, useCallback, useState } from 'react'

import { useItemIdsWithModifiers } from '@/hooks/queries/useModifiers'
import { POSCartContext, usePOSCart } from '@/hooks/usePOSCart'
import { showAlert } from '@/services/platform/device/alert'
import { useCheckoutSettingsStore } from '@/store/useCheckoutSettingsStore'
import type { CatalogItem } from '@/types/catalog'

import { ItemCustomizationModal } from '../pickers/ItemCustomizationModal'
import { VariationSelectionModal } from '../pickers/VariationSelectionModal'
import { findPlainLine, outcomeOfTap } from './item-offer'

export const itemPickers = { customize: ItemCustomizationModal, 'choose-variation': VariationSelectionModal }

/**
 * What a tap on an item does, and the picker that it may open. `tapItem` stays the same when the cart changes, so
 * that the items are not drawn again.
 */
export function useItemTap() {
  const cart = use(POSCartContext)
  const addItem = usePOSCart((sale) => sale.addItem)
  const { data: idsWithModifiers } = useItemIdsWithModifiers()
  const [picked, setPicked] = useState<{ item: CatalogItem; opens: keyof typeof itemPickers } | null>(null)

  const tapItem = useCallback(
    (item: CatalogItem) => {
      const outcome = outcomeOfTap(item, {
        hasModifiers: idsWithModifiers?.has(item.id) ?? false,
        allowOutOfStockSales: useCheckoutSettingsStore.getState().allowOutOfStockSales,
      })
      if (outcome.type === 'sold-out') return showAlert('Out of stock', `${item.name} is out of stock.`)
      if (outcome.type !== 'add') return setPicked({ item, opens: outcome.type })
      const { items, updateItemQuantity } = cart!.getState()
      const line = outcome.variation && findPlainLine(items, outcome.variation)
      if (line) updateItemQuantity(line.id, line.quantity + 1)
      else addItem(item, outcome.variation)
    },
    [cart, addItem, idsWithModifiers],
  )

  const Picker = picked && itemPickers[picked.opens]
  const picker = Picker && (
    <Picker visible item={picked.item} onAddToCart={addItem} onClose={() => setPicked(null)} />
  )
  return { tapItem, picker }
}
