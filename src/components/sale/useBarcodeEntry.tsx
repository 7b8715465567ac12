import { useState } from 'react'

import { usePOSCart } from '@/hooks/usePOSCart'
import type { CatalogItem, ItemVariation } from '@/types/catalog'

import { activeVariationsOf } from './library/item-offer'
import { VariationSelectionModal } from './pickers/VariationSelectionModal'
import { findScannedItem } from './scanned-item'

/** Turns codes into cart lines. One that leaves the variation open brings up a picker. */
export function useBarcodeEntry(showToast: (message: string) => void) {
  const addItem = usePOSCart((cart) => cart.addItem)
  const [heldItem, setHeldItem] = useState<CatalogItem | null>(null)

  /** A line that the cart refuses has been explained by the cart. */
  const add = (item: CatalogItem, variation: ItemVariation, quantity = 1) => {
    const isAdded = addItem(item, variation, quantity)
    if (isAdded) showToast(`${item.name} added to cart`)
    return isAdded
  }

  async function handleBarcodeScanResult(code: string) {
    if (!code) return
    try {
      const { item, matchedVariation } = await findScannedItem(code)
      if (!item) return showToast('No item found matching this barcode')
      const [variation, ...others] = matchedVariation ? [matchedVariation] : activeVariationsOf(item)
      if (!variation) showToast('Item has no available variations')
      else if (others.length > 0) setHeldItem(item)
      else add(item, variation)
    } catch (error) {
      console.error('[POS] Error processing barcode scan:', error)
      showToast('Error processing barcode scan')
    }
  }

  const picker = heldItem && (
    <VariationSelectionModal visible item={heldItem} onAddToCart={add} onClose={() => setHeldItem(null)} />
  )
  return { handleBarcodeScanResult, picker }
}
