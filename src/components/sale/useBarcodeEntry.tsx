/*
 * Leads a scanned code to a cart line. The search yields matches: a single one goes straight on to
 * be added, while several wait in `offered` until the cashier picks one. Adding either writes the
 * line or, if a variation or a required modifier is open, queues a picker in `openChoices`. Both
 * queues show their head and drop it on closing. The id of the sale is noted before each wait and
 * compared after it, so a late answer cannot reach the next customer's cart. The caller must
 * render the returned `picker`, or open choices are never shown.
 */
import { use, useState } from 'react'

import { PickerSheet } from '@/components/ui/list/PickerSheet'
import { canAddScans, refuseScan } from '@/components/ui/scans'
import { findModifierGroupsForItem, useItemIdsWithModifiers } from '@/hooks/queries/useModifiers'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { POSCartContext, usePOSCart } from '@/hooks/usePOSCart'
import { groupRequiredMin } from '@/services/domain/cart/modifier-rules'
import { type BarcodeMatch, nameOfMatch } from '@/services/domain/pos-service/barcodes'
import type { CartLineModifier } from '@/types/cart'
import type { CatalogItem, ItemVariation } from '@/types/catalog'
import type { ModifierGroup } from '@/types/modifier'

import { activeVariationsOf } from './library/item-offer'
import { itemPickers } from './library/useItemTap'
import { findScannedItems } from './scanned-item'

interface OpenChoice {
  /**
   * Tells entries of the queue apart, even two of the same item, and serves as the key of the
   * picker.
   */
  count: number
  item: CatalogItem
  /** Set when the code is that of one variation. */
  scanned?: ItemVariation
  opens: keyof typeof itemPickers
}

const isRequired = (group: ModifierGroup) => groupRequiredMin(group) > 0

/** Turns codes into cart lines. What leaves a choice open brings up a picker, one after another. */
export function useBarcodeEntry(showToast: (message: string) => void) {
  // Needs the provider above it. The store itself is kept because code that resumes after a wait
  // must read the cart as it is then, not as it was at render.
  const cart = use(POSCartContext)!
  const addItem = usePOSCart((sale) => sale.addItem)
  const formatMoney = useCurrencyFormatter()
  const { data: idsWithModifiers } = useItemIdsWithModifiers()
  const [openChoices, setOpenChoices] = useState<OpenChoice[]>([])
  /** The matches of each code that several items have. */
  const [offered, setOffered] = useState<BarcodeMatch[][]>([])

  const tellAdded = ({ name }: CatalogItem, isAdded: boolean) => {
    if (isAdded) showToast(`${name} added to cart`)
    // The result is passed on because `onAddToCart` hands it back to the picker.
    return isAdded
  }
  // Numbers continue from the last waiting entry and begin at 1 in an empty queue. Scanning one
  // item twice gives 1 and 2, so closing the first picker mounts a fresh one instead of keeping
  // the earlier choices.
  const letChoose = (item: Omit<OpenChoice, 'count'>) =>
    setOpenChoices((waiting) => [...waiting, { ...item, count: (waiting.at(-1)?.count ?? 0) + 1 }])

  const readSaleId = () => cart.getState().getNewTicketId()
  /** The search may have taken its time: by now the sale is being paid, or another customer's has begun. */
  function refuseLate({ item }: BarcodeMatch, saleId: string, isPicked = false): boolean {
    const isSameSale = saleId === readSaleId()
    // A pick from the sheet is held only to the sale being the same, whereas a direct scan also
    // needs `canAddScans` to agree.
    if (isSameSale && (isPicked || canAddScans())) return false
    refuseScan(`${item.name} was not added${isSameSale ? '. Scan it again.' : ': its sale has ended.'}`)
    return true
  }

  async function addMatch(match: BarcodeMatch, saleId: string, isPicked = false) {
    const { item, matchedVariation: scanned } = match
    // Groups are fetched only for items known to have modifiers, and optional groups alone do not
    // bring up a picker.
    const mustChoose =
      idsWithModifiers?.has(item.id) && (await findModifierGroupsForItem(item.id)).some(isRequired)
    // Must follow the wait above, during which the sale may have changed, and precede all that
    // touches the cart or the queue.
    if (refuseLate(match, saleId, isPicked)) return
    // A scanned variation leaves no others, so it asks for no variation. Without one, two active
    // variations and no required modifier open 'choose-variation', while a required modifier opens
    // 'customize' however many variations there are.
    const [variation, ...others] = scanned ? [scanned] : activeVariationsOf(item)
    if (!variation) refuseScan('Item has no available variations')
    else if (mustChoose) letChoose({ item, scanned: scanned ?? undefined, opens: 'customize' })
    else if (others.length > 0) letChoose({ item, opens: 'choose-variation' })
    else
      tellAdded(
        item,
        addItem(item, variation, 1, [], (_title, reason) => refuseScan(reason)),
      )
  }

  async function handleBarcodeScanResult(code: string) {
    if (!code) return
    // Read before the search: read afterwards, it would always equal the current sale and the
    // check would prove nothing.
    const saleId = readSaleId()
    try {
      const found = await findScannedItems(code)
      const [first, ...others] = found
      if (!first) refuseScan('No item found matching this barcode')
      else if (others.length === 0) await addMatch(first, saleId)
      else if (!refuseLate(first, saleId)) setOffered((waiting) => [...waiting, found])
    } catch (error) {
      // Because `addMatch` is awaited, a failure to load the modifiers ends here too.
      console.error('[POS] Error processing barcode scan:', error)
      refuseScan('Error processing barcode scan')
    }
  }

  const [first] = openChoices
  const [matches] = offered
  const Picker = first && itemPickers[first.opens]
  // A pick takes the sale id at the moment of the tap, so only the wait after it is guarded.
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
          onPick={(index) => void addMatch(matches[index]!, readSaleId(), true)}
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
          onClose={() => setOpenChoices(([_done, ...others]) => others)}
        />
      )}
    </>
  )
  return { handleBarcodeScanResult, picker }
}
