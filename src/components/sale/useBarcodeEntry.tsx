import { useState } from 'react'

import { isIntakeOpen, refuseScan } from '@/components/ui/scans'
import { usePOSCart } from '@/hooks/usePOSCart'
import type { CartLineModifier } from '@/types/cart'
import type { CatalogItem, ItemVariation } from '@/types/catalog'

import { activeVariationsOf } from './library/item-offer'
import { itemPickers, useHasModifiers } from './library/useItemTap'
import { findScannedItem } from './scanned-item'

interface HeldItem {
  count: number
  item: CatalogItem
  /** Of the code, when it names one. */
  scanned?: ItemVariation
  from: keyof typeof itemPickers
}

/** Turns codes into cart lines. Goods that leave a choice open bring up a picker, one after another. */
export function useBarcodeEntry(showToast: (message: string) => void) {
  const addItem = usePOSCart((cart) => cart.addItem)
  const { known, askOnce } = useHasModifiers()
  const [held, setHeld] = useState<HeldItem[]>([])

  const tellAdded = ({ name }: CatalogItem, isAdded: boolean) => {
    if (isAdded) showToast(`${name} added to cart`)
    return isAdded
  }
  const hold = (item: Omit<HeldItem, 'count'>) =>
    setHeld((waiting) => [...waiting, { ...item, count: (waiting.at(-1)?.count ?? 0) + 1 }])

  async function handleBarcodeScanResult(code: string) {
    if (!code) return
    try {
      const { item, matchedVariation: scanned } = await findScannedItem(code)
      if (!item) return refuseScan('No item found matching this barcode')
      const isCustomized = (known ?? (await askOnce()))?.has(item.id)
      // The backend may have taken its time: by now the sale is being paid, or is another customer's.
      if (!isIntakeOpen()) return refuseScan(`${item.name} was not added. Scan it again.`)
      const [variation, ...others] = scanned ? [scanned] : activeVariationsOf(item)
      if (!variation) refuseScan('Item has no available variations')
      else if (isCustomized) hold({ item, scanned: scanned ?? undefined, from: 'customize' })
      else if (others.length > 0) hold({ item, from: 'choose-variation' })
      else
        tellAdded(
          item,
          addItem(item, variation, 1, [], (_title, reason) => refuseScan(reason)),
        )
    } catch (error) {
      console.error('[POS] Error processing barcode scan:', error)
      refuseScan('Error processing barcode scan')
    }
  }

  const [first] = held
  const Picker = first && itemPickers[first.from]
  const picker = Picker && (
    <Picker
      key={first.count}
      visible
      item={first.item}
      scanned={first.scanned}
      onAddToCart={(
        item: CatalogItem,
        variation: ItemVariation,
        quantity: number,
        modifiers?: CartLineModifier[],
      ) => tellAdded(item, addItem(item, variation, quantity, modifiers))}
      onClose={() => setHeld(([_done, ...others]) => others)}
    />
  )
  return { handleBarcodeScanResult, picker }
}
