/*
 * Stores changes to an item's variations when no form is open, by taking them through the same
 * conversions as the item's form. `store` checks the right to update, reads the item, lets
 * `changeItem` build the values before and after the edit, has the barcodes checked and then
 * starts the write. `storeStock` is such an edit for a single variation.
 */
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { useUpdateItem } from '@/hooks/queries/useItemWrites'
import { showToast } from '@/services/domain/app-functions'
import { getItemById } from '@/services/domain/pos-service/items'
import type { CatalogItem } from '@/types/catalog'
import type { StockAdjustment } from '@/types/stock'
import { reasonOf } from '@/utils/errors'

import { mayUseBarcodes } from './item/barcode-check'
import { toItemEdit } from './item/edit/item-update'
import { followVariations, type ItemFormValues, toItemForm, variationsOf } from './item/item-form'
import { type VariationDraft, withStockAdjustment, withTracking } from './variation/variation-draft'

/**
 * Gets the variations as the form would show them and returns the list that shall replace them.
 */
type VariationEdit = (shown: VariationDraft[]) => VariationDraft[]

const ROUTE = { isCreating: false, isRoute: true }

/** As if the item's form were opened, changed and saved. */
function changeItem(item: CatalogItem, edit: VariationEdit) {
  // Both states are completed in the same way, so this step adds no difference between them that
  // the edit did not cause.
  const complete = (values: ItemFormValues) => ({ ...values, variations: variationsOf(values, ROUTE, null) })
  const opened = complete(toItemForm(item, true))
  const followed = followVariations(opened, opened.variations, edit(opened.variations), ROUTE)
  return { opened, values: complete({ ...opened, ...followed }) }
}

/** For the routes of variations and stock. A result that no open form takes is stored at once. */
export function useVariationStore() {
  const may = usePermissionGuard('inventory')
  const update = useUpdateItem()

  async function store(itemId: string, edit: VariationEdit): Promise<void> {
    if (!may('update')) return
    try {
      const item = await getItemById(itemId)
      if (!item) return void showToast('Item not found', true)
      const { opened, values } = changeItem(item, edit)
      // Awaited before the write, so a barcode that is turned down leaves the item as it was.
      if (!(await mayUseBarcodes(itemId, values.variations, opened.variations))) return
      // `mutate` is not awaited: `store` resolves before the write has finished, and the catch
      // below covers the steps up to here.
      update.mutate({ id: itemId, edit: toItemEdit(item, opened, values) })
    } catch (error) {
      console.error('Error storing a variation:', error)
      showToast({ title: 'Failed to update item', message: reasonOf(error) }, true)
    }
  }

  return {
    store,
    // Adjusting a stock also switches its tracking on. The other variations are returned
    // unchanged.
    storeStock: (adjustment: StockAdjustment) =>
      store(adjustment.itemId, (shown) =>
        shown.map((one) =>
          one.id === adjustment.variationId ? withTracking(withStockAdjustment(one, adjustment), true) : one,
        ),
      ),
  }
}
