import { useState } from 'react'

import { PickerSheet } from '@/components/ui/list/PickerSheet'
import { isIntakeOpen, refuseScan } from '@/components/ui/scans'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { usePOSCart } from '@/hooks/usePOSCart'
import { type BarcodeMatch, nameOfMatch } from '@/services/domain/pos-service/barcodes'
import type { CartLineModifier } from '@/types/cart'
import type { CatalogItem, ItemVariation } from '@/types/catalog'

import { activeVariationsOf } from './library/item-offer'
import { itemPickers, useHasModifiers } from './library/useItemTap'
import { findScannedItems } from './scanned-item'

interface HeldItem {
  count: number
  item: CatalogItem
  /** Of the code, when it names one. */
  scanned?: ItemVariation
  from: keyof typeof itemPickers
}

/** Turns codes into cart lines. What leaves a choice open brings up a picker, one after another. */
export function useBarcodeEntry(showToast: (message: string) => void) {
  const addItem = usePOSCart((cart) => cart.addItem)
  const formatMoney = useCurrencyFormatter()
  const { known, askOnce } = useHasModifiers()
  const [held, setHeld] = useState<HeldItem[]>([])
  /** Of each code that was given to several items. */
  const [offered, setOffered] = useState<BarcodeMatch[][]>([])

  const tellAdded = ({ name }: CatalogItem, isAdded: boolean) => {
    if (isAdded) showToast(`${name} added to cart`)
    return isAdded
  }
  const hold = (item: Omit<HeldItem, 'count'>) =>
    setHeld((waiting) => [...waiting, { ...item, count: (waiting.at(-1)?.count ?? 0) + 1 }])

  async function take({ item, matchedVariation: scanned }: BarcodeMatch, isPicked = false) {
    const isCustomized = (known ?? (await askOnce()))?.has(item.id)
    // The backend may have taken its time: by now the sale is being paid, or is another customer's.
    if (!isPicked && !isIntakeOpen()) return refuseScan(`${item.name} was not added. Scan it again.`)
    const [variation, ...others] = scanned ? [scanned] : activeVariationsOf(item)
    if (!variation) refuseScan('Item has no available variations')
    else if (isCustomized) hold({ item, scanned: scanned ?? undefined, from: 'customize' })
    else if (others.length > 0) hold({ item, from: 'choose-variation' })
    else
      tellAdded(
        item,
        addItem(item, variation, 1, [], (_title, reason) => refuseScan(reason)),
      )
  }

  async function handleBarcodeScanResult(code: string) {
    if (!code) return
    try {
      const found = await findScannedItems(code)
      if (found.length > 1) setOffered((waiting) => [...waiting, found])
      else if (found[0]) await take(found[0])
      else refuseScan('No item found matching this barcode')
    } catch (error) {
      console.error('[POS] Error processing barcode scan:', error)
      refuseScan('Error processing barcode scan')
    }
  }

  const [first] = held
  const [matches] = offered
  const Picker = first && itemPickers[first.from]
  const picker = (
    <>
      {matches && (
        <PickerSheet
          title="Which one was scanned?"
          choices={matches.map((match, index) => ({
            value: index,
            label: nameOfMatch(match),
            detail: formatMoney((match.matchedVariation ?? match.item).price),
          }))}
          onPick={(index) => void take(matches[index]!, true)}
          onClose={() => setOffered(([_done, ...others]) => others)}
        />
      )}
      {Picker && (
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
      )}
    </>
  )
  return { handleBarcodeScanResult, picker }
}
