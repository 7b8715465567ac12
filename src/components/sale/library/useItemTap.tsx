import { use, useCallback, useRef, useState } from 'react'

import { useItemIdsWithModifiers } from '@/hooks/queries/useModifiers'
import { POSCartContext, usePOSCart } from '@/hooks/usePOSCart'
import { showFailure } from '@/services/domain/app-functions'
import { showAlert } from '@/services/platform/device/alert'
import { useCheckoutSettingsStore } from '@/store/useCheckoutSettingsStore'
import type { CatalogItem } from '@/types/catalog'
import { withTimeLimit } from '@/utils/time'

import { noteLateTap } from '../late-taps'
import { ItemCustomizationModal } from '../pickers/ItemCustomizationModal'
import { VariationSelectionModal } from '../pickers/VariationSelectionModal'
import { findPlainLine, outcomeOfTap } from './item-offer'

/** A tap waits at most this long, once after a start: customers are waiting. */
const PATIENCE_MS = 3000

/** Which items have modifiers. Right after a start that may still be loading: `askOnce` waits for it. */
export function useHasModifiers() {
  const { data: idsWithModifiers, refetch } = useItemIdsWithModifiers()
  const late = useRef<Promise<Set<string> | undefined>>(null)
  const askOnce = useCallback(
    () =>
      (late.current ??= withTimeLimit(
        refetch().then(({ data }) => data),
        PATIENCE_MS,
        () => undefined,
      )),
    [refetch],
  )
  return { idsWithModifiers, askOnce }
}

export const itemPickers = { customize: ItemCustomizationModal, 'choose-variation': VariationSelectionModal }

/**
 * What a tap on an item does, and the picker that it may open. `tapItem` stays the same when the cart changes, so
 * that the items are not drawn again.
 */
export function useItemTap() {
  const cart = use(POSCartContext)
  const addItem = usePOSCart((sale) => sale.addItem)
  const { idsWithModifiers, askOnce } = useHasModifiers()
  const [picked, setPicked] = useState<{ item: CatalogItem; opens: keyof typeof itemPickers } | null>(null)

  const offer = useCallback(
    (item: CatalogItem, itemIdsWithModifiers?: Set<string>): boolean => {
      const outcome = outcomeOfTap(item, {
        hasModifiers: itemIdsWithModifiers?.has(item.id) ?? false,
        allowOutOfStockSales: useCheckoutSettingsStore.getState().allowOutOfStockSales,
      })
      if (outcome.type === 'sold-out') {
        showAlert('Out of stock', `${item.name} is out of stock.`)
        return false
      }
      if (outcome.type !== 'add') {
        setPicked({ item, opens: outcome.type })
        return false
      }
      const { items, updateItemQuantity } = cart!.getState()
      const line = outcome.variation && findPlainLine(items, outcome.variation)
      return line ? updateItemQuantity(line.id, line.quantity + 1) : addItem(item, outcome.variation)
    },
    [cart, addItem],
  )

  const tapItem = useCallback(
    (item: CatalogItem) => {
      if (idsWithModifiers) return void offer(item, idsWithModifiers)
      const readSaleId = () => cart!.getState().getNewTicketId()
      const saleId = readSaleId()
      const offerLate = (found?: Set<string>) => {
        if (saleId === readSaleId()) return offer(item, found)
        showFailure(`${item.name} was not added: its sale has ended.`)
        return false
      }
      noteLateTap(askOnce().then(offerLate))
    },
    [cart, offer, idsWithModifiers, askOnce],
  )

  const Picker = picked && itemPickers[picked.opens]
  const picker = Picker && (
    <Picker visible item={picked.item} onAddToCart={addItem} onClose={() => setPicked(null)} />
  )
  return { tapItem, picker }
}
