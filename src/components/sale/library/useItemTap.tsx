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

/** Once after a start, and no longer: customers are waiting. */
const PATIENCE_MS = 3000

/** Whether an item has options. A register that has just been opened may still be finding out. */
export function useHasModifiers() {
  const { data: known, refetch } = useItemIdsWithModifiers()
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
  return { known, askOnce }
}

export const itemPickers = { customize: ItemCustomizationModal, 'choose-variation': VariationSelectionModal }

/** What a tap on an item does, and the picker that it may open. A change of the cart makes no new `tapItem`. */
export function useItemTap() {
  const cart = use(POSCartContext)
  const addItem = usePOSCart((sale) => sale.addItem)
  const { known, askOnce } = useHasModifiers()
  const [picked, setPicked] = useState<{ item: CatalogItem; from: keyof typeof itemPickers } | null>(null)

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
        setPicked({ item, from: outcome.type })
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
      if (known) return void offer(item, known)
      const findSale = () => cart!.getState().getNewTicketId()
      const sale = findSale()
      const offerLate = (found?: Set<string>) => {
        if (sale === findSale()) return offer(item, found)
        showFailure(`${item.name} was not added: its sale has ended.`)
        return false
      }
      noteLateTap(askOnce().then(offerLate))
    },
    [cart, offer, known, askOnce],
  )

  const Picker = picked && itemPickers[picked.from]
  const picker = Picker && (
    <Picker visible item={picked.item} onAddToCart={addItem} onClose={() => setPicked(null)} />
  )
  return { tapItem, picker }
}
